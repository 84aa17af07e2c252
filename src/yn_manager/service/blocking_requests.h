// The request ids of yn_manager_hul.h, and the blocking calls that are made on them: a BlockingCall
// waits until the callback of an operation says that it has ended. All calls are safe from any
// thread that holds none of the manager's locks.
#pragma once

#include <array>
#include <cstdint>

#include "base/mutex.h"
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

  // Deletes every id, and waits until the calls on them have returned. No id is given out
  // afterwards.
  void Term();

 private:
  friend class BlockingCall;

  // A request id and its use. `mutex_` guards all members but `completion`.
  struct Request {
    int32_t id = 0;  // 0 if the place is free
    bool in_call = false;
    bool deleted = false;
    // How many threads use the id: the one that makes the call, and those that abort it. Until the
    // last has finished, a deleted id is not given out again, since an abort would hit its next
    // owner.
    int holders = 0;
    frame::EventFlag completion;
  };

  int32_t BeginRequest(int32_t request_id, Request** request) EXCLUDES(mutex_);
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

// A blocking call, from its beginning to its end. No other one can use the request id meanwhile.
class [[nodiscard]] BlockingCall {
 public:
  BlockingCall(BlockingRequestMgr& requests, int32_t request_id)
      : requests_(requests), error_(requests.BeginRequest(request_id, &request_)) {}
  ~BlockingCall() {
    if (request_ != nullptr) requests_.EndRequest(*request_);
  }
  BlockingCall(const BlockingCall&) = delete;
  BlockingCall& operator=(const BlockingCall&) = delete;

  explicit operator bool() const { return error_ == 0; }
  int32_t error() const { return error_; }

  // Returns the callback by which the operation ends the wait.
  RequestCallback callback() const;
  void Wait() const;

 private:
  BlockingRequestMgr& requests_;
  BlockingRequestMgr::Request* request_ = nullptr;
  const int32_t error_;
};

}  // namespace KroYnManager
