/*
 * Runs queued items one after another on a worker thread, passes each result to Finish and deletes
 * the item. Enqueue links an item into pending_; the worker moves it to running_ and runs it
 * without the lock. Cancellation unlinks pending items under the lock and finishes them on the
 * cancelling thread. mutex_ guards the list and the items' status, and changed_ wakes the worker
 * for a new item or a close.
 */
#include "yn/ynext/thread/work_queue.h"

#include "yn/ynext/panic.h"

namespace kro::yn {

void WorkItem::Cancel(int32_t error) {
  // A running item keeps its status, so RunItem still finishes it, with the result of Run.
  if (status_ != WORK_ITEM_STATUS_PENDING) return;
  status_ = WORK_ITEM_STATUS_CANCELED;
  result_ = error;
}

void WorkQueue::Chain::Append(WorkItem* item) {
  item->next_ = nullptr;
  *end = item;
  end = &item->next_;
}

// `place` is the link that points at the item, either `first` or the next_ of the item before, so
// the head needs no special case. If the last item goes, `end` moves back to that link; otherwise
// the next Append would write into the removed item.
WorkItem* WorkQueue::Chain::Take(WorkItem** place) {
  WorkItem* item = *place;
  *place = item->next_;
  if (*place == nullptr) end = place;
  return item;
}

int32_t WorkQueue::Start() {
  if (!IsInit()) return KRO_YN_EXT_ERROR_NOT_INITIALIZED;
  if (worker_.IsRunning()) return KRO_YN_EXT_ERROR_ALREADY_STARTED;
  // Held until open_ is set, since a worker that saw it still false would return at once.
  base::Lock hold(mutex_);
  const int32_t result = worker_.Start();
  open_ = result == 0;
  return result;
}

int32_t WorkQueue::Stop() {
  if (!IsInit()) return KRO_YN_EXT_ERROR_NOT_INITIALIZED;
  if (!worker_.IsRunning()) return KRO_YN_EXT_ERROR_NOT_STARTED;
  Close();
  return worker_.Join(nullptr);
}

void WorkQueue::Destroy() {
  Close();  // comes first, since a Finish may try to queue another item
  CancelAll(KRO_YN_EXT_ERROR_UNKNOWN);
  worker_.Destroy();
}

void WorkQueue::Close() {
  base::Lock hold(mutex_);
  open_ = false;
  changed_.NotifyOne();
}

bool WorkQueue::IsRunning() const {
  base::Lock hold(mutex_);
  return open_;
}

int32_t WorkQueue::Enqueue(int32_t id, WorkItem* item) {
  base::Lock hold(mutex_);
  if (!open_) return KRO_YN_EXT_ERROR_NOT_STARTED;
  if (Find(id) != nullptr) return KRO_YN_EXT_ERROR_ID_IN_USE;
  KRO_YN_ASSERT(item->status_ == WORK_ITEM_STATUS_INIT);
  item->id_ = id;
  item->status_ = WORK_ITEM_STATUS_PENDING;
  pending_.Append(item);
  changed_.NotifyOne();
  return 0;
}

int32_t WorkQueue::Cancel(int32_t id, int32_t error) {
  return CancelItems(id, error) ? 0 : KRO_YN_EXT_ERROR_ID_NOT_FOUND;
}

int32_t WorkQueue::CancelAll(int32_t error) {
  CancelItems(std::nullopt, error);
  return 0;
}

// Cancels the item with that id, or all items if there is no id. Returns true if there was any.
bool WorkQueue::CancelItems(std::optional<int32_t> id, int32_t error) {
  bool found = false;
  const auto cancel = [&](WorkItem* item) {
    if (id && item->id_ != *id) return;
    item->Cancel(error);
    found = true;
  };
  // Collects the cancelled items so that Finish, which may call the queue, runs after the lock is
  // released.
  Chain canceled;
  {
    base::Lock hold(mutex_);
    for (WorkItem** place = &pending_.first; *place != nullptr;) {
      cancel(*place);
      // After Take, `place` already points at the next item, so it advances only past items that
      // stay. Cancelling 2 in 1, 2, 3 leaves it at the link in 1, which now leads to 3.
      if ((*place)->status_ == WORK_ITEM_STATUS_CANCELED) {
        canceled.Append(pending_.Take(place));
      } else {
        place = &(*place)->next_;
      }
    }
    if (running_ != nullptr) cancel(running_);
  }
  while (canceled.first != nullptr) FinishAndDelete(canceled.Take(&canceled.first));
  return found;
}

WorkItem* WorkQueue::GetItemById(int32_t id) {
  base::Lock hold(mutex_);
  return Find(id);
}

WorkItem* WorkQueue::Find(int32_t id) {
  if (running_ != nullptr && running_->id_ == id) return running_;
  WorkItem* item = pending_.first;
  while (item != nullptr && item->id_ != id) item = item->next_;
  return item;
}

int32_t WorkQueue::WorkerThread::ThreadMain() {
  while (WorkItem* item = queue_.WaitForPendingItem()) queue_.RunItem(item);
  return 0;
}

// Returns the next item, or null if the worker has to stop.
WorkItem* WorkQueue::WaitForPendingItem() {
  base::Lock hold(mutex_);
  while (open_ && pending_.first == nullptr) changed_.Wait(mutex_);
  // Checked before the list, so a close leaves pending items where they are.
  if (!open_) return nullptr;
  running_ = pending_.Take(&pending_.first);
  running_->status_ = WORK_ITEM_STATUS_RUNNING;
  return running_;
}

void WorkQueue::RunItem(WorkItem* item) {
  item->result_ = item->Run();
  {
    base::Lock hold(mutex_);
    item->status_ = WORK_ITEM_STATUS_DONE;
    // From here on Find no longer sees the item, so no cancellation can reach it while it is
    // finished and deleted, and Finish may queue another item under the same id.
    running_ = nullptr;
  }
  FinishAndDelete(item);
}

void WorkQueue::FinishAndDelete(WorkItem* item) {
  item->Finish(item->result_);
  delete item;
}

}  // namespace kro::yn
