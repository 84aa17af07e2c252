#include "dreb/base/param/param_base.h"

#include <optional>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "common_lib/frame/no_memory.h"
#include "dreb/base/heap.h"
#include "platform/errors.h"
#include "system/kernel/error.h"
#include "system/kernel/file.h"

namespace oru {
namespace {

constexpr size_t kPathSize = 32;

// A task has a lock as long as anybody holds it or waits for it.
struct LockTable {
  struct Entry {
    OruRWLock lock;
    int32_t users = 0;
  };

  int32_t Acquire(int32_t task_id, OruRWLock** lock) {
    base::Lock hold(mutex);
    if (!entries) return kNotInitialized;
    Entry& entry = (*entries)[task_id];
    ++entry.users;
    *lock = &entry.lock;
    return 0;
  }

  void Release(int32_t task_id) {
    base::Lock hold(mutex);
    const auto entry = entries->find(task_id);
    if (--entry->second.users == 0) entries->erase(entry);
  }

  base::Mutex mutex;
  std::optional<orumap<int32_t, Entry>> entries GUARDED_BY(mutex);
};

LockTable& Locks() {
  static base::NoDestructor<LockTable> table;
  return *table;
}

}  // namespace

int32_t OruParamBase::init(bool) {
  LockTable& table = Locks();
  base::Lock hold(table.mutex);
  if (!table.entries) table.entries.emplace();
  return 0;
}

int32_t OruParamBase::term() {
  LockTable& table = Locks();
  base::Lock hold(table.mutex);
  table.entries.reset();
  return 0;
}

OruParamBase::OruParamBase(int32_t task_id, Access access) : task_id_(task_id), access_(access) {
  lock_result_ = frame::OrNoMemory(kNoMemory, [&] { return Locks().Acquire(task_id, &lock_); });
  if (lock_ == nullptr) return;
  access_ == Access::kRead ? lock_->readerLock() : lock_->writerLock();
}

OruParamBase::~OruParamBase() {
  if (lock_ == nullptr) return;
  access_ == Access::kRead ? lock_->readerUnlock() : lock_->writerUnlock();
  Locks().Release(task_id_);
}

int32_t OruParamBase::ReadFlag() {
  file_.Close();
  if (lock_result_ < 0) return lock_result_;
  if (const int32_t error = path_.initialize(task_id_, kPathSize); error < 0) return error;
  struct stat status;
  const int32_t result = kroKernelStat(path_.join(kFlagFile), &status);
  flag_ = result == 0;
  // To take any failure for "no flag" would have a writer overwrite the current version.
  return result == kroKernelError(platform::kNoEntry) ? 0 : result;
}

int32_t OruParamBase::OpenCurrent(uint32_t flags) {
  const int32_t result = ReadFlag();
  return result < 0 ? result : file_.Open(DataPath(flag_), flags);
}

}  // namespace oru
