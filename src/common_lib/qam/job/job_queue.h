// A queue of work with worker threads of its own.
//
// Nothing happens by itself: each call of Check finishes the items that have run and hands waiting
// ones, in the order of their arrival, to idle workers. So every item's Finish runs on the thread
// that calls Check. All operations are safe from any thread.
#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "base/result.h"
#include "common_lib/qam/job/job_item.h"
#include "common_lib/qam/job/job_lock.h"
#include "common_lib/qam/job/job_thread.h"
#include "common_lib/qam/job/shared_ptr.h"
#include "common_lib/qam/thread/thread.h"

namespace qam::job {

constexpr int32_t kErrorItemNotIdle = base::ErrorCode(0x80af0901);
constexpr int32_t kErrorNoWorker = base::ErrorCode(0x80af0902);

class JobQueue {
 public:
  struct Option {
    int32_t priority = 0;
    uint32_t stack_size = 0x4000;
    uint32_t thread_count = 1;
    const thread::Thread::Option* thread_option = nullptr;
  };

  // Without `option` the defaults count. A queue whose threads cannot be started has fewer, or
  // none.
  JobQueue(const char* name, const Option* option);
  // Waits as WaitEmpty.
  ~JobQueue();
  JobQueue(const JobQueue&) = delete;
  JobQueue& operator=(const JobQueue&) = delete;

  // 0; kErrorItemNotIdle for an item that is or was in a queue, or none; kErrorNoWorker. The item
  // waits for the next Check.
  int32_t Enqueue(const common::SharedPtr<JobItem>& item);

  // Looks at the items only while a worker is idle: when all are busy, finished and cancelled items
  // wait as well.
  void Check();
  static void CheckAllQueues();

  // Calls Check until no item is left. Not for use in an item.
  void WaitEmpty();
  int32_t NumItems() const;
  // Without the default queue.
  static int32_t NumQueues();

  void CancelAllItems();
  void ChangePriority(int32_t priority);

  // The default queue, from Init to Exit.
  static inline std::atomic<JobQueue*> default_queue = nullptr;
  static void Init(const Option* option);
  static int32_t Exit();

  // Prints the name and the items.
  void DumpInfo() const;
  static void DumpInfoAllQueues();

 private:
  JobThread* IdleWorker() const REQUIRES(job_lock);

  static inline std::list<JobQueue*> queue_list GUARDED_BY(job_lock);

  const std::string name_;
  std::list<common::SharedPtr<JobItem>> items_ GUARDED_BY(job_lock);
  std::vector<std::unique_ptr<JobThread>> workers_;  // unchanged once constructed
};

}  // namespace qam::job
