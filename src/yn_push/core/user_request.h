// The requests to show a user as online (Ctl::SetPresenceOnline), from their registration to their
// callback:
//
//   Register -> idle -> Start -> running, waits for its user -> finished -> ProcessFinishedRequest
//
// A request finishes with the first result that it gets, in whichever state it is. Any thread may
// use the list. Callbacks run without a lock.
#pragma once

#include <cstdint>
#include <list>
#include <memory_resource>
#include <optional>

#include "base/mutex.h"
#include "yn/ynext/util/ids.h"
#include "yn_push/core/callbacks.h"

namespace kro::yn::push {

class UserRequestList {
 public:
  UserRequestList();

  // Adds a request and returns its id. Throws std::bad_alloc.
  int32_t Register(const KroYnOnlineId& user, KroYnPushUserRequestCallback callback, void* argument)
      EXCLUDES(mutex_);
  // Removes a request, so that its callback is never called. Returns false if the request has
  // already finished. In that case, the callback is still called.
  bool Unregister(int32_t id) EXCLUDES(mutex_);
  // Marks a request as running and returns its user. Returns nothing if the request has finished.
  std::optional<KroYnOnlineId> Start(int32_t id) EXCLUDES(mutex_);

  // Finishes one request. Returns false if there is no such request, or it has finished already.
  bool SetResult(int32_t id, int32_t result) EXCLUDES(mutex_);
  // Finishes the user's running requests.
  void SetResultOfRunning(const KroYnOnlineId& user, int32_t result) EXCLUDES(mutex_);
  // Finishes all requests.
  void SetFinishedAll(int32_t result) EXCLUDES(mutex_);

  // Calls the callbacks of the finished requests, in the order in which they finished.
  void ProcessFinishedRequest() EXCLUDES(mutex_);

 private:
  struct UserRequest {
    int32_t id;
    KroYnOnlineId user;
    KroYnPushUserRequestCallback callback;
    void* argument;
    bool running = false;
    int32_t result = 0;
  };

  bool FinishIf(int32_t result, auto fits) EXCLUDES(mutex_);

  base::Mutex mutex_;
  std::pmr::list<UserRequest> open_ GUARDED_BY(mutex_);
  std::pmr::list<UserRequest> finished_ GUARDED_BY(mutex_);
};

}  // namespace kro::yn::push
