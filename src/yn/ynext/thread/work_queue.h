// A queue of work items. They run one at a time, in the order in which they were queued, on the
// queue's own thread: the worker.
//
//   init -Enqueue-> pending -> running -> done     -> Finish on the worker, deletion
//                      `-Cancel---------> canceled -> Finish on the cancelling thread, deletion
//
// Each item that Enqueue has accepted gets exactly one call of Finish. Any thread may call Enqueue,
// Cancel and CancelAll at any time, even from Run and Finish. All other calls are for the queue's
// owner, and must not come from the worker.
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

// One item of work. A subclass defines what it does.
class WorkItem : public Object {
 public:
  // The item keeps the pointer, so the name has to outlive it.
  explicit WorkItem(const char* name) : name_(name) {}
  WorkItem(const WorkItem&) = delete;
  WorkItem& operator=(const WorkItem&) = delete;

  const char* GetName() const { return name_; }
  // Returns the id that the item was queued with, or -1 before that.
  int32_t GetId() const { return id_; }

 protected:
  // Called when the item is cancelled. The queue's lock is held, so this function must not call the
  // queue. This version ends an item that is still pending, with the result `error`, and does
  // nothing to a running one. A subclass may override it to make Run return early, but has to call
  // this version too.
  virtual void Cancel(int32_t error);
  // Does the work. No lock is held during the call.
  virtual int32_t Run() = 0;
  // Called when the item has ended. `result` is the result of Run, or the error of a cancellation
  // that came before the item ran. No lock is held during the call.
  virtual void Finish(int32_t result) = 0;

  // Returns the item's status. Only Cancel may call this, since it runs with the lock that guards
  // the status.
  WorkItemStatus GetStatus() const { return status_; }

 private:
  friend class WorkQueue;

  const char* const name_;
  int32_t id_ = -1;
  WorkItemStatus status_ = WORK_ITEM_STATUS_INIT;
  int32_t result_ = 0;
  WorkItem* next_ = nullptr;
};

// The queue and its worker.
class WorkQueue : public Object {
 public:
  ~WorkQueue() override { Destroy(); }

  int32_t Init(const Thread::Param* param) { return worker_.Init(param); }
  int32_t Init(const char* name, int32_t priority, uint32_t stack_size, uint64_t affinity) {
    return worker_.Init(name, priority, stack_size, affinity);
  }
  // Refuses new items, cancels all items with KRO_YN_EXT_ERROR_UNKNOWN, and waits for the running
  // one.
  void Destroy();

  // Starts the worker. Items can be queued from then on.
  int32_t Start();
  // Refuses new items, waits for the running one, and ends the worker. The items that are still
  // pending stay in the queue for the next Start, or until they are cancelled.
  int32_t Stop();

  bool IsInit() const { return worker_.IsInit(); }
  bool IsRunning() const;

  // Queues `item` under an id of the caller's choice. If the result is 0, the item belongs to the
  // queue, and may already be deleted when the call returns. After a failure it still belongs to
  // the caller. Returns KRO_YN_EXT_ERROR_NOT_STARTED if the queue takes no items, and
  // KRO_YN_EXT_ERROR_ID_IN_USE if another item has the id.
  int32_t Enqueue(int32_t id, WorkItem* item);
  // Cancels the item with that id. Returns KRO_YN_EXT_ERROR_ID_NOT_FOUND if there is none, or if
  // its Finish has already begun.
  int32_t Cancel(int32_t id, int32_t error);
  // Cancels every item, and always returns 0.
  int32_t CancelAll(int32_t error);

  // Returns the item with that id, or null if there is none. The worker may delete the item at any
  // moment, so the caller must be sure that the item can't end yet.
  WorkItem* GetItemById(int32_t id);

 private:
  class WorkerThread : public Thread {
   public:
    explicit WorkerThread(WorkQueue& queue) : queue_(queue) {}

   private:
    int32_t ThreadMain() override;
    WorkQueue& queue_;
  };

  // A list that links the items themselves, so that queueing needs no memory.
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
  bool open_ GUARDED_BY(mutex_) = false;  // from Start until Stop or Destroy
  Chain pending_ GUARDED_BY(mutex_);
  WorkItem* running_ GUARDED_BY(mutex_) = nullptr;
  WorkerThread worker_{*this};
};

}  // namespace kro::yn
