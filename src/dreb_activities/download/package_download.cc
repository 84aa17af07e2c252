#include "dreb_activities/download/package_download.h"

#include <algorithm>

#include "base/scope_exit.h"
#include "common_lib/json/no_memory.h"
#include "common_lib/json/value.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/base/http/http_url.h"
#include "dreb/base/ut.h"
#include "dreb/bdcopy/bd_copy.h"
#include "dreb/fennox/bitmap.h"
#include "dreb/package/package_error.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"
#include "dreb/task_types/task_path_util.h"
#include "dreb_activities/download/download_error.h"
#include "dreb_activities/download/package_jobs.h"
#include "dreb_activities/download/package_transfer.h"
#include "dreb_activities/download/pkg_installer.h"
#include "dreb_activities/download/run_state.h"
#include "dreb_activities/download/source.h"

namespace oru {
namespace {

using key::OfItem;

constexpr size_t kManifestStep = 0x10000;
constexpr size_t kLongestManifest = 1 << 20;

bool IsPackage(std::string_view extension) {
  return extension.starts_with(".pkg") || extension.starts_with(".PKG");
}

bool IsManifest(std::string_view extension) { return extension.starts_with(".json"); }

// Returns the extension that shows whether a URL leads to a package or to a manifest. It may be
// that of the path, as in "/app.pkg?key=a.b", or that at the end of the query, as in
// "/get.php?file=app.pkg".
orustring FindExtension(std::string_view url) {
  orustring extension;
  OruTaskPathUtil::GetExtension(url.substr(0, url.find('?')), extension);
  if (!IsPackage(extension) && !IsManifest(extension)) {
    OruTaskPathUtil::GetExtension(url, extension);
  }
  return extension;
}

int32_t CreateBitmap(const orustring& path, const OruPkgInformation& info) {
  orustring title_id;
  info.content_id.GetTitleId(title_id);
  OruFennoxBitmap::CreateParam param = OruBdCopy::DescribeBitmap(title_id, info);
  param.path = path;
  return OruFennoxBitmap::Create(param);
}

}  // namespace

int32_t OruActDlPkg::preProcess() {
  if (reader_ != nullptr) return kBadData;
  int32_t type = 0;
  if (const int32_t error = getValue(key::kSourceType, type); error < 0) return error;
  const bool network = type == KRO_DREB_DOWNLOAD_SOURCE_NETWORK;
  if (!network && type != KRO_DREB_DOWNLOAD_SOURCE_USB) return kNotSupported;
  reader_ = MakeSourceReader(network, cancel_);
  return 0;
}

int32_t OruActDlPkg::mainProcess() {
  if (cancel_.IsCanceled()) return noRequeue(kCanceled);
  uint32_t item;
  {
    StoredValues values(task_.id());
    const auto count = values.Get<uint32_t>(key::kItemCount);
    item = values.Get<uint32_t>(key::kCurrentItem, 0);
    if (values.result() < 0) return noRequeue(kBadData);
    if (item >= count) return 0;
  }
  switch (task_.getRunStatus()) {
    case download::kNotStarted:
      if (const int32_t error = setRunState(download::kTransferring); error < 0) return error;
      [[fallthrough]];
    case download::kTransferring:
      if (const int32_t error = downloadPkg(item); error < 0) return noRequeue(error);
      if (const int32_t error = setRunState(download::kTransferred); error < 0) return error;
      [[fallthrough]];
    case download::kTransferred:
      if (const int32_t error = installPkg(item); error < 0) return noRequeue(error);
      return setRunState(download::kComplete);
    case download::kComplete:
      return 0;
    default:
      return kBadData;
  }
}

orustring OruActDlPkg::queryFor(const orustring& url) {
  orustring query;
  getCdnQuery(url, query);
  return query;
}

int32_t OruActDlPkg::downloadPkg(uint32_t item) {
  if (cancel_.IsCanceled()) return kCanceled;
  orustring url;
  int32_t result = getValue(OfItem(key::kItemSource, item), url);
  if (result < 0) return result;
  OruMultipackageReader pieces(*reader_, queryFor(url));
  result = verifyHfsManifest(item, url, pieces);
  if (result >= 0) result = pieces.SetTaskItem(task_.id(), item);
  if (result >= 0) result = verifyPkgHeader(item, pieces);
  if (result >= 0) result = transferPkg(item, pieces);
  if (result >= 0) result = pieces.ConfirmVersions();
  if (result == kSourceChanged || result == kDigestDiffers) forgetSource(item);
  return result;
}

// Fetches the manifest, unless a valid one is stored.
int32_t OruActDlPkg::verifyHfsManifest(uint32_t item, const orustring& url,
                                       OruMultipackageReader& pieces) {
  orustring manifest;
  int32_t result = getValue(OfItem(key::kItemManifest, item), manifest);
  if (result >= 0) result = pieces.SetHfsManifest(manifest);
  if (result >= 0 || result == kNoMemory) return result;
  const orustring extension = FindExtension(url);
  if (IsPackage(extension)) {
    result = makeManifest(url, manifest);
  } else {
    result = IsManifest(extension) ? fetchManifest(url, manifest) : kNotSupported;
  }
  if (result >= 0) result = pieces.SetHfsManifest(manifest);
  return result < 0 ? result : setValue(OfItem(key::kItemManifest, item), manifest);
}

// Called if the service has replaced the package with another version. Makes the next attempt begin
// with the manifest. The output file stays, so its blocks don't have to be reserved again.
void OruActDlPkg::forgetSource(uint32_t item) {
  bool counted = false;
  uint64_t total_length = 0, length = 0;
  getValue(OfItem(key::kItemVerified, item), counted, false);
  getValue(key::kTotalLength, total_length, 0);
  if (counted) getValue(OfItem(key::kItemLength, item), length, 0);
  OruParamTransaction values(task_.id());
  if (values.open() < 0) return;
  values.set(key::kTotalLength, total_length - std::min(length, total_length));
  values.set(OfItem(key::kItemManifest, item), std::string_view());
  values.set(OfItem(key::kItemValidators, item), std::string_view());
  values.set(OfItem(key::kItemVerified, item), false);
  values.set(OfItem(key::kItemPrepromoted, item), false);
  values.set(OfItem(key::kItemPrepromoteOffset, item), uint64_t{0});
  values.set(OfItem(key::kItemChunkOrderOffset, item), uint64_t{0});
  values.set(key::kFennoxToDoList, std::string_view());
  values.set(key::kFennoxAppStatus, std::string_view());
  values.commit();
}

// Makes the manifest of a package that is a single file, from the package's header.
int32_t OruActDlPkg::makeManifest(const orustring& url, orustring& manifest) {
  OruPkgInformation info;
  OruSourceIdentity any;
  int32_t result = reader_->openPatiently(OruHttpUrl::AddQuery(url, queryFor(url)).c_str(), 0, any);
  if (result >= 0) result = OruYnResolver::GetPkgInfo(*reader_, info);
  if (result < 0) return result;
  return kro::Json::OrNoMemory(kNoMemory, [&] {
    using namespace kro::Json;
    const Object piece = {
        {"url", url.c_str()}, {"fileOffset", 0u}, {"fileSize", info.package_size}};
    Value document = Object{{"numberOfSplitFiles", 1u}, {"pieces", Array(1, piece)}};
    String text;
    const int32_t written = document.serialize(text);
    manifest = std::string_view(text);
    return written;
  });
}

// Reads until the source ends, because the server may not have sent the length.
int32_t OruActDlPkg::fetchManifest(const orustring& url, orustring& manifest) {
  OruSourceIdentity any;
  int32_t result = reader_->openPatiently(url.c_str(), 0, any);
  manifest.clear();
  for (uint64_t count = kManifestStep; result >= 0 && count == kManifestStep;) {
    const size_t size = manifest.size();
    manifest.resize(size + kManifestStep);
    result = reader_->read(&manifest[size], kManifestStep, &count);
    manifest.resize(size + count);
    if (result >= 0 && manifest.size() > kLongestManifest) result = kNoMemory;
  }
  manifest.resize(std::min(manifest.find('\0'), manifest.size()));
  return result;
}

int32_t OruActDlPkg::verifyPkgHeader(uint32_t item, OruMultipackageReader& reader) {
  if (cancel_.IsCanceled()) return kCanceled;
  bool verified = false;
  int32_t result = getValue(OfItem(key::kItemVerified, item), verified, false);
  if (result < 0 || verified) return result;

  OruPkgInformation info;
  OruTaskContentId content_id;
  result = OruYnResolver::GetPkgInfo(reader, info);
  if (result >= 0) result = reader.VerifyPkgDigest(info.digest);
  if (result >= 0) result = getValue(key::kContentId, content_id);
  if (result >= 0 && !content_id.IsEqual(info.content_id)) result = kContentIdDiffers;
  if (result >= 0) result = validatePkgInformation(item, info);
  if (result >= 0) result = onPkgInformationFixed(item, info);
  return result < 0 ? result : prepareOutput(item, info);
}

// Creates the output file. It may already exist, from the download of another version of the
// package.
int32_t OruActDlPkg::makeRoom(uint32_t item, uint64_t size, orustring& path) {
  uint64_t length = 0, free_space = 0;
  if (getValue(OfItem(key::kItemDestination, item), path) == 0 &&
      OruFileUT::IsFileExists(path.c_str()) &&
      OruFileUT::GetFileLength(path.c_str(), length) == 0 && length == size) {
    return 0;
  }
  int32_t result = OruFileUT::getAvailableFreeSpace(free_space);
  if (result >= 0 && free_space < size) result = kNoFreeSpace;
  if (result >= 0) result = getOutputPath(path);
  if (result >= 0) result = preallocate(path, size);
  return result >= 0 && cancel_.IsCanceled() ? kCanceled : result;
}

int32_t OruActDlPkg::prepareOutput(uint32_t item, const OruPkgInformation& info) {
  uint64_t total_length = 0;
  orustring path, bitmap_path;
  int32_t result = makeRoom(item, info.package_size, path);
  if (result >= 0) result = OruTaskPathUtil::ChangeExtensionForFennoxBitmap(path, bitmap_path);
  if (result >= 0) result = CreateBitmap(bitmap_path, info);
  if (result >= 0) result = getValue(key::kTotalLength, total_length, 0);
  if (result < 0) return result;

  OruParamTransaction values(task_.id());
  if (const int32_t error = values.open(); error < 0) return error;
  // The total is changed only in this last step, so the package's size is added only once, however
  // often the previous steps have failed.
  values.set(key::kTotalLength, total_length + info.package_size);
  values.set(OfItem(key::kItemDestination, item), path);
  values.set(OfItem(key::kItemBitmapPath, item), bitmap_path);
  values.set(OfItem(key::kItemLength, item), info.package_size);
  values.set(OfItem(key::kItemTransferred, item), uint64_t{0});
  values.set(OfItem(key::kItemVerified, item), true);
  return values.commit();
}

int32_t OruActDlPkg::preallocate(const orustring& path, uint64_t size) {
  return RequestUfsTruncate(path, size, &cancel_);
}

int32_t OruActDlPkg::transferPkg(uint32_t item, OruReader& reader) {
  if (cancel_.IsCanceled()) return kCanceled;
  if (const int32_t error = setValue(key::kCurrentItem, item); error < 0) return error;
  return PackageTransfer(task_, item, reader, cancel_, *this).Run();
}

int32_t OruActDlPkg::installPkg(uint32_t item) {
  OruUT::waitForSystemReady(&cancel_);
  if (cancel_.IsCanceled()) return kCanceled;
  orustring path, title_id;
  int32_t result = getValue(OfItem(key::kItemDestination, item), path);
  if (result >= 0) result = getValue(key::kTitleId, title_id);
  if (result < 0) return result;
  if (!canInstall(title_id, path)) return kStopQuietly;

  task_.ProhibitCancel();
  const base::ScopeExit allow([&] { task_.AllowCancel(); });
  result = preInstall(title_id, path);
  if (result < 0 && result != kAlreadyInstalled) return result;
  result = install(title_id, path);
  if (result == kNotSupported) return kStopQuietly;
  if (result >= 0) result = postInstall(title_id, path);
  return result == kAlreadyInstalled ? 0 : result;
}

int32_t OruActDlPkg::install(const orustring&, const orustring& path) {
  return OruPkgInstaller::Install(path.c_str());
}

}  // namespace oru
