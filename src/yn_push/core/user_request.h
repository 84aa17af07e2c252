// Requests to bring a user's presence online, from their registration to their callback.
//
//   Register -> idle -> Start -> running, waits for its user -> finished -> ProcessFinishedRequest
//
// The first result counts, and may come in any state. Safe from any thread; callbacks run under no
// lock.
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

  // Returns its id. Throws std::bad_alloc.
  int32_t Register(const KroYnOnlineId& user, KroYnPushUserRequestCallback callback, void* argument)
      EXCLUDES(mutex_);
  // Its callback is not called. False if it has finished: then it is.
  bool Unregister(int32_t id) EXCLUDES(mutex_);
  // Returns its user, unless it has finished.
  std::optional<KroYnOnlineId> Start(int32_t id) EXCLUDES(mutex_);

  // False if there is no such request, or it has finished.
  bool SetResult(int32_t id, int32_t result) EXCLUDES(mutex_);
  void SetResultOfRunning(const KroYnOnlineId& user, int32_t result) EXCLUDES(mutex_);
  void SetFinishedAll(int32_t result) EXCLUDES(mutex_);

  // Calls the callbacks, in the order in which the requests finished.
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
