// Manages the request ids of yn_manager_hul.h. A BlockingCall uses one of them, and waits until the
// operation has called its callback. All calls are safe from any thread that holds none of the
// manager's locks.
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

  // Deletes every id, and waits until the calls that use them have returned. No new id can be
  // created afterwards.
  void Term();

 private:
  friend class BlockingCall;

  // A request id and its use. `mutex_` guards all members but `completion`.
  struct Request {
    int32_t id = 0;  // 0 if the place is free
    bool in_call = false;
    bool deleted = false;
    // How many threads use the id: the one that makes the call, and those that abort it. A deleted
    // id isn't reused before all of them have finished. Otherwise, a late abort could end the call
    // of its next owner.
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

// A blocking call. It begins with the constructor and ends with the destructor. Until it ends, no
// other call can use the request id.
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

  // Returns the callback with which the operation ends the wait.
  RequestCallback callback() const;
  void Wait() const;

 private:
  BlockingRequestMgr& requests_;
  BlockingRequestMgr::Request* request_ = nullptr;
  const int32_t error_;
};

}  // namespace KroYnManager
