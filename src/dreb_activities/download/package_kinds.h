// The package downloads: of games, of add-ons, of patches, and one that detects what it downloads.
//
// There is no installer on this processor (pkg_installer.h). Each task therefore stops when its
// package has arrived, and the installation is never completed here.
#pragma once

#include <cstdint>

#include "dreb_activities/download/package_download.h"

namespace oru {

// Reads the package's header, sets the task's sub type accordingly, and then makes the task run
// again as that kind of download.
class OruActDlPkgAuto : public OruActDlPkg {
 public:
  using OruActDlPkg::OruActDlPkg;

 protected:
  int32_t validatePkgInformation(uint32_t item, const OruPkgInformation& info) override;
  int32_t getOutputPath(orustring&) override { return kNotSupported; }
  bool canInstall(const orustring&, const orustring&) override { return false; }
};

// Downloads a game.
class OruActDlPkgGame : public OruActDlPkg {
 public:
  using OruActDlPkg::OruActDlPkg;

 protected:
  int32_t validatePkgInformation(uint32_t item, const OruPkgInformation& info) override;
  int32_t onPkgInformationFixed(uint32_t item, const OruPkgInformation& info) override;
  int32_t getOutputPath(orustring& path) override;
  bool canInstall(const orustring&, const orustring&) override { return true; }
  // If the task is marked "sequential only", the transfer hasn't stored the chunks' loci, so this
  // reads them from the bitmap.
  int32_t preInstall(const orustring& title_id, const orustring& path) override;
  // Copies the bitmap to the installed title, and registers the play-while-installing task that
  // fetches the missing chunks.
  int32_t postInstall(const orustring& title_id, const orustring& path) override;
};

// Downloads an add-on, the additional content ("Ac") of a game.
class OruActDlPkgGameAc : public OruActDlPkg {
 public:
  using OruActDlPkg::OruActDlPkg;

 protected:
  int32_t validatePkgInformation(uint32_t item, const OruPkgInformation& info) override;
  int32_t getOutputPath(orustring& path) override;
  bool canInstall(const orustring& title_id, const orustring& path) override;
  int32_t install(const orustring& title_id, const orustring& path) override;
};

// Downloads a patch of a game. To install it, the activity stages it: it moves the patch into the
// title's patch folder, where the installer expects it, and appends ".new" to its name.
class OruActDlPkgGamePatch : public OruActDlPkg {
 public:
  using OruActDlPkg::OruActDlPkg;

 protected:
  int32_t validatePkgInformation(uint32_t item, const OruPkgInformation& info) override;
  int32_t getOutputPath(orustring& path) override;
  bool canInstall(const orustring& title_id, const orustring& path) override;
  int32_t preInstall(const orustring& title_id, const orustring& path) override;
  int32_t install(const orustring& title_id, const orustring& path) override;

  // Stages and applies a patch of a game that was downloaded. The game's play-while-installing task
  // is stopped during that time. After a failure, the patch is at `path` again.
  virtual int32_t preInstallForGameDownload(const orustring& title_id, const orustring& path);
  // Stages and applies a patch of a game that came with the console. After a failure the patch is
  // at `path` again.
  virtual int32_t preInstallForGamePreInstalled(const orustring& title_id, const orustring& path);
};

}  // namespace oru
