/*
 * Open works through one chain: find the disc's package, read its information, rebuild the copy's
 * bitmap from that of the installed app, hand the disc to the scheduler and ask it for ownership.
 * The resulting token is what ties this object to the scheduler, and the commands are forwarded
 * with it. Close gives the token back before it reports the disc as ejected.
 */
#include "dreb/bdcopy/bd_copy.h"

#include <algorithm>
#include <utility>

#include "common_lib/frame/no_memory.h"
#include "dreb/base/file/file_reader.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/bdcopy/bd_copy_bitmap.h"
#include "dreb/task_types/task_path_util.h"

namespace oru {
namespace {

using Paths = OruTaskPathUtil;

// This is a plain pointer without a lock, so Initialize and Terminate have to run while no other
// thread uses the instance.
OruBdCopy* instance = nullptr;

// Reads the header of the disc's package, and prepares the bitmap of its copy.
int32_t PrepareDisc(std::string_view title_id, OruBdCopyConfiguration& disc) {
  OruPkgInformation package;
  OruFileReader reader(nullptr);
  orustring app_bitmap;
  int32_t result = OruBdCopy::GetDiscPackagePath(title_id, disc.disc_package_path);
  if (result == 0) result = reader.open(disc.disc_package_path.c_str(), 0);
  if (result == 0) result = OruYnResolver::GetPkgInfo(reader, package);
  if (result == 0) result = Paths::GetInstalledAppPkgFilePathName(title_id, disc.app_package_path);
  if (result == 0) result = OruBdCopy::GetBitmapPath(title_id, disc.bitmap_path);
  // Two bitmaps are involved: `app_bitmap` belongs to the installed app and is just read, while
  // `disc.bitmap_path` belongs to the copy and is written by RestoreBitmap.
  if (result == 0)
    result = Paths::ChangeExtensionForFennoxBitmap(disc.app_package_path, app_bitmap);
  if (result == 0)
    result = OruBdCopy::RestoreBitmap(title_id, disc.bitmap_path, app_bitmap, package);
  if (result < 0) return result;
  disc.value_420 = package.value_420;
  disc.package_size = package.package_size;
  disc.bitmap_offset = OruFennoxBitmap::kHeaderSize;
  // The length can be taken only now, because RestoreBitmap creates the file.
  return OruFileUT::GetFileLength(disc.bitmap_path.c_str(), disc.bitmap_file_length);
}

}  // namespace

int32_t OruBdCopy::Initialize() {
  if (instance != nullptr) return kAlreadyInitialized;
  instance = new OruBdCopy;
  return instance != nullptr ? 0 : kNoMemory;
}

// The pointer is cleared before the destructor runs, so GetInstance already returns null while the
// destructor closes the copy.
void OruBdCopy::Terminate() { delete std::exchange(instance, nullptr); }

OruBdCopy* OruBdCopy::GetInstance() { return instance; }

int32_t OruBdCopy::GetDiscPackagePath(std::string_view title_id, orustring& path) {
  // The id becomes part of a path, so anything that isn't a title id is refused first.
  if (!OruTaskContentId::IsTitleId(title_id)) return kBadArgument;
  Paths::GetAppDirectoryNameOnDisc(title_id, path);
  return Paths::CombinePath(path, Paths::GetAppPkgFileName(), path);
}

int32_t OruBdCopy::GetBitmapPath(std::string_view title_id, orustring& path) {
  if (!OruTaskContentId::IsTitleId(title_id)) return kBadArgument;
  Paths::GetFennoxDirectoryName(title_id, path);
  return Paths::CombinePath(path, Paths::GetFennoxBdCopyBitmapFileName(), path);
}

OruFennoxBitmap::CreateParam OruBdCopy::DescribeBitmap(std::string_view title_id,
                                                       const OruPkgInformation& package) {
  OruFennoxBitmap::CreateParam param;
  // This copies at most the size of the field and adds no terminating null.
  title_id.copy(param.title_id, sizeof param.title_id);
  param.package_size = package.package_size;
  std::ranges::copy(package.digest, param.digest);
  return param;
}

int32_t OruBdCopy::CreateBitmap(std::string_view title_id, const orustring& path,
                                const OruPkgInformation& package) {
  OruFennoxBdCopyBitmap::CreateParam param = {
      DescribeBitmap(title_id, package), package.value_420 + package.value_410, package.value_418};
  param.path = path;
  return OruFennoxBdCopyBitmap::Create(param);
}

int32_t OruBdCopy::RestoreBitmap(std::string_view title_id, const orustring& path,
                                 const orustring& app_bitmap_path,
                                 const OruPkgInformation& package) {
  OruFennoxBitmap installed;
  OruFennoxBdCopyBitmap copied;
  // Creation truncates any older file, so the result holds just the blocks merged below. The merge
  // changes the image in memory, and Commit brings it to the file. If a step in between fails, the
  // file stays behind with no block marked.
  int32_t result = CreateBitmap(title_id, path, package);
  if (result == 0) result = installed.open(app_bitmap_path.c_str());
  if (result == 0) result = copied.Open(path.c_str());
  if (result == 0) result = copied.MergeBitmapBlock(installed.block());
  return result < 0 ? result : copied.Commit();
}

int32_t OruBdCopy::Open(std::string_view title_id) {
  OruBdCopyConfiguration disc;
  OruBdScheduler::Token token = nullptr;
  int32_t result = frame::OrNoMemory(kNoMemory, [&] { return PrepareDisc(title_id, disc); });
  if (result == 0) result = scheduler_.InsertedDisc(disc);
  if (result == 0) result = scheduler_.AcquireOwnership(title_id, token);
  // The member changes only after all steps have succeeded, so a failed Open leaves an earlier
  // token in place.
  if (result == 0) token_ = token;
  return result;
}

int32_t OruBdCopy::Close() {
  // If the scheduler refuses the release, the token is kept and the disc isn't reported as
  // ejected.
  if (const int32_t error = scheduler_.ReleaseOwnership(token_); error < 0) return error;
  token_ = nullptr;
  return scheduler_.EjectedDisc();
}

int32_t OruBdCopy::Abort(std::string_view title_id) {
  orustring owner;
  if (const int32_t error = scheduler_.GetTitleId(token_, owner); error < 0) return error;
  return owner == title_id ? Abort() : 0;
}

int32_t OruBdCopy::Abort() {
  // Close returns early if the token can't be released, so the ejection is reported here in any
  // case. The result of Close is dropped, and after a successful Close the scheduler gets the
  // report twice.
  Close();
  return scheduler_.EjectedDisc();
}

}  // namespace oru
