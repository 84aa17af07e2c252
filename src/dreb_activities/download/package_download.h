// The download of one package into its task's folder, and its installation. package_kinds.h has the
// steps that differ between games, add-ons and patches.
//
//   manifest -> header, output file, bitmap -> transfer (package_transfer.h) -> install
//
// Each step stores its outcome with the task, so a later run can skip it.
#pragma once

#include <cstdint>
#include <memory>

#include "dreb/engine/act.h"
#include "dreb/package/multipackage_reader.h"
#include "dreb/package/yn_resolver.h"

namespace oru {

class OruActDlPkg : public OruAct, private IOruTaskProgressListener {
 public:
  using OruAct::OruAct;

  int32_t getRetryCount() override { return 2; }

 protected:
  int32_t preProcess() override;
  int32_t mainProcess() override;
  void postProcess() override { reader_.reset(); }

  // Checks that the package is of the kind that this activity downloads.
  virtual int32_t validatePkgInformation(uint32_t item, const OruPkgInformation& info) = 0;
  // Called when the header has been checked. An override stores the values that the transfer needs.
  virtual int32_t onPkgInformationFixed(uint32_t, const OruPkgInformation&) { return 0; }
  virtual int32_t getOutputPath(orustring& path) = 0;
  virtual int32_t transferPkg(uint32_t item, OruReader& reader);

  // Returns whether the package can be installed now. If not, the task stops without an error.
  virtual bool canInstall(const orustring& title_id, const orustring& path) = 0;
  // Called before `install`. The task can't be cancelled during the call.
  virtual int32_t preInstall(const orustring& /*title_id*/, const orustring& /*path*/) { return 0; }
  // Installs the package. The task can't be cancelled during the call.
  virtual int32_t install(const orustring& title_id, const orustring& path);
  // Called after `install` has succeeded. The task can't be cancelled during the call.
  virtual int32_t postInstall(const orustring&, const orustring&) { return 0; }

  // Creates the output file with its full length, and reserves its blocks.
  virtual int32_t preallocate(const orustring& path, uint64_t size);

 private:
  void TransferStarted(const OruTaskProgressEx& sample) override { transferStarted(sample); }
  void TransferProgressed(const OruTaskProgressEx& sample) override { transferProgressed(sample); }
  void TransferEnded(const OruTaskProgressEx& sample) override { transferEnded(sample); }

  orustring queryFor(const orustring& url);

  int32_t downloadPkg(uint32_t item);
  int32_t verifyHfsManifest(uint32_t item, const orustring& url, OruMultipackageReader& pieces);
  int32_t makeManifest(const orustring& url, orustring& manifest);
  int32_t fetchManifest(const orustring& url, orustring& manifest);
  int32_t verifyPkgHeader(uint32_t item, OruMultipackageReader& reader);
  int32_t makeRoom(uint32_t item, uint64_t size, orustring& path);
  int32_t prepareOutput(uint32_t item, const OruPkgInformation& info);
  void forgetSource(uint32_t item);
  int32_t installPkg(uint32_t item);

  std::shared_ptr<OruReader> reader_;
};

}  // namespace oru
