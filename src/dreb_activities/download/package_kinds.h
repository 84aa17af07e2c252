// The four package downloads. There is no installer on this processor (pkg_installer.h), so each
// stops its task when the package has arrived.
#pragma once

#include <cstdint>

#include "dreb_activities/download/package_download.h"

namespace oru {

// Reads the header, gives the task the sub type that fits it, and has it run anew.
class OruActDlPkgAuto : public OruActDlPkg {
 public:
  using OruActDlPkg::OruActDlPkg;

 protected:
  int32_t validatePkgInformation(uint32_t item, const OruPkgInformation& info) override;
  int32_t getOutputPath(orustring&) override { return kNotSupported; }
  bool canInstall(const orustring&, const orustring&) override { return false; }
};

class OruActDlPkgGame : public OruActDlPkg {
 public:
  using OruActDlPkg::OruActDlPkg;

 protected:
  int32_t validatePkgInformation(uint32_t item, const OruPkgInformation& info) override;
  int32_t onPkgInformationFixed(uint32_t item, const OruPkgInformation& info) override;
  int32_t getOutputPath(orustring& path) override;
  bool canInstall(const orustring&, const orustring&) override { return true; }
  // After a sequential transfer, works out the chunks' loci.
  int32_t preInstall(const orustring& title_id, const orustring& path) override;
  // Hands the bitmap to the installed title, and the rest to a play-while-installing task.
  int32_t postInstall(const orustring& title_id, const orustring& path) override;
};

class OruActDlPkgGameAc : public OruActDlPkg {
 public:
  using OruActDlPkg::OruActDlPkg;

 protected:
  int32_t validatePkgInformation(uint32_t item, const OruPkgInformation& info) override;
  int32_t getOutputPath(orustring& path) override;
  bool canInstall(const orustring& title_id, const orustring& path) override;
  int32_t install(const orustring& title_id, const orustring& path) override;
};

// The installer finds a patch staged in the title's patch folder, with ".new" behind its name.
class OruActDlPkgGamePatch : public OruActDlPkg {
 public:
  using OruActDlPkg::OruActDlPkg;

 protected:
  int32_t validatePkgInformation(uint32_t item, const OruPkgInformation& info) override;
  int32_t getOutputPath(orustring& path) override;
  bool canInstall(const orustring& title_id, const orustring& path) override;
  int32_t preInstall(const orustring& title_id, const orustring& path) override;
  int32_t install(const orustring& title_id, const orustring& path) override;

  // Both stage the patch and apply it; if that fails it is at `path` again.
  virtual int32_t preInstallForGameDownload(const orustring& title_id, const orustring& path);
  virtual int32_t preInstallForGamePreInstalled(const orustring& title_id, const orustring& path);
};

}  // namespace oru
