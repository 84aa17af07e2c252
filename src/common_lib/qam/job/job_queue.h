// A queue of work (JobItem) with its own worker threads.
//
// The owner has to call Check again and again: nothing happens without it. Check gives waiting
// items to idle workers, in the order in which they were put into the queue, and calls Finish for
// those that have run. In this way Finish always runs on a thread that the owner knows.
//
// A queue may be used from any thread.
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

// The item has been put into a queue before, or the pointer is null.
constexpr int32_t kErrorItemNotIdle = base::ErrorCode(0x80af0901);
// The queue has no worker threads, because none could be started.
constexpr int32_t kErrorNoWorker = base::ErrorCode(0x80af0902);

class JobQueue {
 public:
  struct Option {
    int32_t priority = 0;
    uint32_t stack_size = 0x4000;
    uint32_t thread_count = 1;
    const thread::Thread::Option* thread_option = nullptr;
  };

  // Starts the worker threads. If `option` is null, the queue has the options above. If some
  // threads can't be started, the queue works with the others.
  JobQueue(const char* name, const Option* option);
  // Finishes all items first, as WaitEmpty does.
  ~JobQueue();
  JobQueue(const JobQueue&) = delete;
  JobQueue& operator=(const JobQueue&) = delete;

  // Puts an item at the end of the queue. It doesn't run before the next call of Check. Returns 0,
  // kErrorItemNotIdle or kErrorNoWorker.
  int32_t Enqueue(const common::SharedPtr<JobItem>& item);

  // Gives waiting items to idle workers, and calls Finish for items that have run or were
  // cancelled. Stops as soon as all workers are busy. If they are busy at the start, Finish is
  // therefore not called for any item.
  void Check();
  // Calls Check for every queue of the process.
  static void CheckAllQueues();

  // Calls Check every 10 milliseconds until the queue is empty. An item must not call this, because
  // it would wait for itself.
  void WaitEmpty();
  // Returns how many items are in the queue, including those that are running or have run.
  int32_t NumItems() const;
  // Returns how many queues the process has. The default queue doesn't count.
  static int32_t NumQueues();

  void CancelAllItems();
  // Changes the priority of the worker threads.
  void ChangePriority(int32_t priority);

  // A queue for everybody. It exists from Init to Exit and is null otherwise.
  static inline std::atomic<JobQueue*> default_queue = nullptr;
  // Makes the default queue.
  static void Init(const Option* option);
  // Destroys the default queue.
  static int32_t Exit();

  // Prints the name and the items.
  void DumpInfo() const;
  static void DumpInfoAllQueues();

 private:
  // Returns a worker thread without an item, or null if all are busy.
  JobThread* IdleWorker() const REQUIRES(job_lock);

  // All queues of the process.
  static inline std::list<JobQueue*> queue_list GUARDED_BY(job_lock);

  const std::string name_;
  std::list<common::SharedPtr<JobItem>> items_ GUARDED_BY(job_lock);
  std::vector<std::unique_ptr<JobThread>> workers_;  // only the constructor changes it
};

}  // namespace qam::job
