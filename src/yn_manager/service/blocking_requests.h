// The request ids of the interface, and the wait that makes one blocking call of an operation's
// beginning and its end. Safe from any thread; none of the manager's locks is held.
#pragma once

#include <array>
#include <cstdint>

#include "base/mutex.h"
#include "base/scope_exit.h"
#include "common_lib/frame/event_flag.h"
#include "platform/wait.h"
#include "yn_manager/service/workers/worker_pool.h"

namespace KroYnManager {

class BlockingRequestMgr {
 public:
  explicit BlockingRequestMgr(WorkerThreadPool& workers) : workers_(workers) {}

  int32_t CreateRequest();
  int32_t DeleteRequest(int32_t request_id);
  int32_t AbortRequest(int32_t request_id);

  // Calls `begin(callback)`; if that accepts, waits for the callback and calls `end(&outcome)`.
  // Returns the first failure, or the outcome.
  int32_t Call(int32_t request_id, auto begin, auto end) {
    Request* request = nullptr;
    if (const int32_t result = BeginRequest(request_id, &request); result < 0) return result;
    base::ScopeExit end_request([&] { EndRequest(*request); });
    if (const int32_t result = begin(RequestCallback{Wake, request}); result < 0) return result;
    WaitRequest(*request);
    int32_t outcome = 0;
    const int32_t result = end(&outcome);
    return result < 0 ? result : outcome;
  }

  // Deletes every id and waits until the calls on them have returned. No more are given out.
  void Term();

 private:
  // All but `completion` is guarded by `mutex_`.
  struct Request {
    int32_t id = 0;  // 0: the place is free
    bool in_call = false;
    bool deleted = false;
    // The call and those who abort it. They keep a deleted id from being given out again: it would
    // be aborted in this one's place.
    int holders = 0;
    frame::EventFlag completion;
  };

  static void Wake(int32_t request_id, int32_t outcome, void* request);

  int32_t BeginRequest(int32_t request_id, Request** request) EXCLUDES(mutex_);
  static void WaitRequest(Request& request);
  void EndRequest(Request& request) EXCLUDES(mutex_);

  Request* Find(int32_t request_id) REQUIRES(mutex_);
  int32_t Abort(Request& request) REQUIRES(mutex_);
  void Delete(Request& request) REQUIRES(mutex_);
  void FreeIfDone(Request& request) REQUIRES(mutex_);

  WorkerThreadPool& workers_;
  base::Mutex mutex_;
  platform::Condition freed_;
  bool ended_ GUARDED_BY(mutex_) = false;
  std::array<Request, 64> requests_ GUARDED_BY(mutex_);
};

}  // namespace KroYnManager
