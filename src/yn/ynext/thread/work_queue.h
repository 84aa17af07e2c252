// Items of work that run one at a time, in the order of their queueing, on the queue's own thread.
//
//   init -Enqueue-> pending -> running -> done     -> Finish on the worker, deletion
//                      `-Cancel---------> canceled -> Finish on the cancelling thread, deletion
//
// Every item that Enqueue accepted gets exactly one Finish. Enqueue, Cancel and CancelAll are safe
// from any thread and at any time, also from Run and Finish; the other calls are the owner's, and
// not for the worker.
#pragma once

#include <cstdint>
#include <optional>

#include "base/mutex.h"
#include "platform/wait.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/thread/thread.h"

namespace kro::yn {

class WorkQueue;

enum WorkItemStatus : int32_t {
  WORK_ITEM_STATUS_INIT = 1,
  WORK_ITEM_STATUS_PENDING = 3,
  WORK_ITEM_STATUS_RUNNING = 4,
  WORK_ITEM_STATUS_CANCELED = 5,
  WORK_ITEM_STATUS_DONE = 6,
};

class WorkItem : public Object {
 public:
  // The name is not copied.
  explicit WorkItem(const char* name) : name_(name) {}
  WorkItem(const WorkItem&) = delete;
  WorkItem& operator=(const WorkItem&) = delete;

  const char* GetName() const { return name_; }
  // -1 until it is queued.
  int32_t GetId() const { return id_; }

 protected:
  // Called under the queue's lock, so it calls nothing of the queue. This one ends a pending item
  // with `error` and leaves a running one alone; a subclass calls it, and adds what makes Run
  // return.
  virtual void Cancel(int32_t error);
  // Both run under no lock. The result is that of Run, or the error that cancelled a pending item.
  virtual int32_t Run() = 0;
  virtual void Finish(int32_t result) = 0;

  // For Cancel, which holds the lock that guards it.
  WorkItemStatus GetStatus() const { return status_; }

 private:
  friend class WorkQueue;

  const char* const name_;
  int32_t id_ = -1;
  WorkItemStatus status_ = WORK_ITEM_STATUS_INIT;
  int32_t result_ = 0;
  WorkItem* next_ = nullptr;
};

class WorkQueue : public Object {
 public:
  ~WorkQueue() override { Destroy(); }

  int32_t Init(const Thread::Param* param) { return worker_.Init(param); }
  int32_t Init(const char* name, int32_t priority, uint32_t stack_size, uint64_t affinity) {
    return worker_.Init(name, priority, stack_size, affinity);
  }
  // Takes no more items, cancels all with KRO_YN_EXT_ERROR_UNKNOWN and waits for the running one.
  void Destroy();

  int32_t Start();
  // Waits for the running item. Pending ones stay, for the next Start or a cancellation.
  int32_t Stop();

  bool IsInit() const { return worker_.IsInit(); }
  bool IsRunning() const;

  // With 0 the item is the queue's, and may be gone already; with a failure it stays the caller's.
  // KRO_YN_EXT_ERROR_NOT_STARTED, KRO_YN_EXT_ERROR_ID_IN_USE.
  int32_t Enqueue(int32_t id, WorkItem* item);
  // KRO_YN_EXT_ERROR_ID_NOT_FOUND for an item whose Finish has begun, too.
  int32_t Cancel(int32_t id, int32_t error);
  int32_t CancelAll(int32_t error);

  // Null if there is none. The worker may delete the item at any moment, unless the caller knows
  // better.
  WorkItem* GetItemById(int32_t id);

 private:
  class WorkerThread : public Thread {
   public:
    explicit WorkerThread(WorkQueue& queue) : queue_(queue) {}

   private:
    int32_t ThreadMain() override;
    WorkQueue& queue_;
  };

  // Linked through the items, so that queueing needs no memory.
  struct Chain {
    void Append(WorkItem* item);
    WorkItem* Take(WorkItem** place);

    WorkItem* first = nullptr;
    WorkItem** end = &first;
  };

  WorkItem* WaitForPendingItem();
  void RunItem(WorkItem* item);
  bool CancelItems(std::optional<int32_t> id, int32_t error);
  static void FinishAndDelete(WorkItem* item);
  void Close();
  WorkItem* Find(int32_t id) REQUIRES(mutex_);

  mutable base::Mutex mutex_;
  platform::Condition changed_;
  bool open_ GUARDED_BY(mutex_) = false;  // from Start until a stop is asked for
  Chain pending_ GUARDED_BY(mutex_);
  WorkItem* running_ GUARDED_BY(mutex_) = nullptr;
  WorkerThread worker_{*this};
};

}  // namespace kro::yn
