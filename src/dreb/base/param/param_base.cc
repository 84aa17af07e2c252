#include "dreb/base/param/param_base.h"

#include <algorithm>
#include <iterator>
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

struct LockTable {
  // A task has an entry as long as somebody holds its lock or waits for it.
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

  // Returns the place that contains the task's id while its last switch is known to be on the disk.
  // Another task may use the same place. In that case, this task's folder is forced to the disk
  // once more than necessary.
  int32_t& SwitchedTask(int32_t task_id) REQUIRES(mutex) {
    return switched_tasks[static_cast<uint32_t>(task_id) % std::size(switched_tasks)];
  }

  base::Mutex mutex;
  std::optional<orumap<int32_t, Entry>> entries GUARDED_BY(mutex);
  int32_t switched_tasks[64] GUARDED_BY(mutex) = {};  // no task has the id 0
};

LockTable& Locks() {
  static base::NoDestructor<LockTable> table;
  return *table;
}

}  // namespace

int32_t OruParamBase::init(bool) {
  LockTable& table = Locks();
  base::Lock hold(table.mutex);
  if (table.entries) return 0;
  table.entries.emplace();
  std::ranges::fill(table.switched_tasks, 0);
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
  if (access_ == Access::kRead) {
    lock_->readerLock();
  } else {
    lock_->writerLock();
  }
}

OruParamBase::~OruParamBase() {
  if (lock_ == nullptr) return;
  if (access_ == Access::kRead) {
    lock_->readerUnlock();
  } else {
    lock_->writerUnlock();
  }
  Locks().Release(task_id_);
}

bool OruParamBase::isSwitchOnDisk() const {
  LockTable& table = Locks();
  base::Lock hold(table.mutex);
  return table.SwitchedTask(task_id_) == task_id_;
}

void OruParamBase::noteSwitchOnDisk(bool on_disk) const {
  LockTable& table = Locks();
  base::Lock hold(table.mutex);
  int32_t& place = table.SwitchedTask(task_id_);
  if (on_disk || place == task_id_) place = on_disk ? task_id_ : 0;
}

int32_t OruParamBase::readFlag() {
  file_.Close();
  if (lock_result_ < 0) return lock_result_;
  if (const int32_t error = path_.initialize(task_id_, kPathSize); error < 0) return error;
  struct stat status;
  const int32_t result = kroKernelStat(path_.join(kFlagFile), &status);
  flag_ = result == 0;
  // Only "no such file" means that there is no flag. If another failure were mistaken for that, a
  // writer could overwrite the current version.
  return result == kroKernelError(platform::kNoEntry) ? 0 : result;
}

int32_t OruParamBase::openCurrent(uint32_t flags) {
  const int32_t result = readFlag();
  return result < 0 ? result : file_.Open(dataPath(flag_), flags);
}

}  // namespace oru
