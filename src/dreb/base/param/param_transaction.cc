#include "dreb/base/param/param_transaction.h"

#include "dreb/base/file/file_ut.h"
#include "platform/errors.h"
#include "platform/file.h"
#include "system/kernel/error.h"

namespace oru {
namespace {

constexpr int32_t kNoSuchFile = kroKernelError(platform::kNoEntry);

}  // namespace

int32_t OruParamTransaction::open() {
  set_result_ = 0;
  int32_t result = readFlag();
  if (result == 0) result = forceSwitch();
  if (result == 0) result = openOtherVersion();
  if (result == 0) result = copyCurrentVersion();
  if (result < 0) file_.Close();  // half a copy must not be committed
  return result;
}

// Forces the last switch between the versions to the disk, unless it is known to be there. If an
// earlier process was killed, or a sync has failed, the switch may exist only in the kernel's
// memory. On the disk, the version that is overwritten next would then still be the current one.
int32_t OruParamTransaction::forceSwitch() {
  if (isSwitchOnDisk()) return 0;
  const int32_t result = OruFileUT::SyncDirectory(path_.getDir());
  if (result == 0) noteSwitchOnDisk(true);
  return result == kNoSuchFile ? 0 : result;  // a new task
}

// Opens the version that is not current. The file isn't emptied first: overwriting its blocks is
// much faster than allocating new ones.
int32_t OruParamTransaction::openOtherVersion() {
  constexpr uint32_t kFlags = platform::kReadWrite | platform::kCreate;
  int32_t result = file_.Open(dataPath(!flag_), kFlags);
  if (result != kNoSuchFile) return result;
  result = OruFileUT::createDir(path_.getDir(), 0770, false);
  if (result == 0) result = OruFileUT::SyncDirectory(kTaskFolder);
  return result < 0 ? result : file_.Open(dataPath(!flag_), kFlags);
}

int32_t OruParamTransaction::copyCurrentVersion() {
  ParamFile current;
  const int32_t result = current.Open(dataPath(flag_), platform::kReadOnlyFile);
  if (result == kNoSuchFile) return file_.Clear();
  return result < 0 ? result : file_.CopyFrom(current);
}

int32_t OruParamTransaction::set(OruParamKey key, const void* value, size_t size) {
  if (set_result_ == 0) set_result_ = file_.Set(key, {static_cast<const uint8_t*>(value), size});
  return set_result_;
}

int32_t OruParamTransaction::commit() {
  if (!file_.is_open()) return kParamNotOpen;
  // If this fails, it isn't repeated: a second sync could succeed although the kernel has dropped
  // the data.
  const int32_t written = set_result_ < 0 ? set_result_ : file_.Sync();
  const int32_t closed = close();
  if (written < 0 || closed < 0) return written < 0 ? written : closed;

  noteSwitchOnDisk(false);
  const char* flag = path_.join(kFlagFile);
  const int32_t switched = flag_ ? OruFileUT::DeleteFile(flag) : OruFileEx().Create(flag);
  if (switched < 0) return switched;
  const int32_t forced = OruFileUT::SyncDirectory(path_.getDir());
  if (forced == 0) noteSwitchOnDisk(true);
  return forced;
}

int32_t OruParamFixedTransaction::open() { return openCurrent(platform::kReadWrite); }

int32_t OruParamFixedTransaction::set(OruParamKey key, const void* value, size_t size) {
  ParamFile::Chunk chunk;
  if (const int32_t error = file_.Find(key, &chunk); error < 0) return error;
  if (chunk.capacity != size) return kParamSizeDiffers;
  return file_.WriteValue(chunk, {static_cast<const uint8_t*>(value), size});
}

int32_t OruParamFixedTransaction::set(int32_t task_id, OruParamKey key, const void* value,
                                      size_t size) {
  OruParamFixedTransaction transaction(task_id);
  int32_t result = transaction.open();
  if (result == 0) result = transaction.set(key, value, size);
  return result < 0 ? result : transaction.commit();
}

}  // namespace oru
