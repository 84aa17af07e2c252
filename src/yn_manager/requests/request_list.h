// The requests by their ids. One lock guards the list and everything in its requests. Nothing waits
// while it holds this lock. The lock is held from when a request is looked up until it has been
// used, so the request can't be deleted in between.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>

#include "base/mutex.h"
#include "system/user_service/user_service.h"
#include "yn_manager/data/yn_manager_error.h"
#include "yn_manager/requests/result.h"

namespace KroYnManager {

struct Request {
  struct Timeouts {
    int32_t resolve_retries;
    uint32_t resolve;
    uint32_t connect;
    uint32_t send;
    uint32_t receive;
  };

  // Marks the request as aborted, and ends the exchange that it is making.
  int32_t Abort();
  // Returns `outcome`, or KRO_YN_MANAGER_ERROR_ABORTED if the request has been aborted.
  int32_t UnlessAborted(int32_t outcome) const {
    return aborted ? KRO_YN_MANAGER_ERROR_ABORTED : outcome;
  }
  // Stores an operation's result code and its result object, unless there already is an object.
  int32_t Attach(int32_t its_code, std::unique_ptr<KroYnManagerCoreResult> its_result);
  // Returns what a login request has collected, or null for any other request.
  KroYnManagerCoreResultLoginRequest* login_result() const;

  int32_t user_id = kNoUser;
  bool is_login_request = false;
  int32_t http_context = 0;
  int32_t http_template = 0;
  Timeouts timeouts = {};

  bool used = false;
  bool aborted = false;
  bool canceled = false;
  std::function<int32_t()> abort_exchange;  // only while the request makes an exchange

  int32_t code = 0;
  bool from_cache = false;
  std::unique_ptr<KroYnManagerCoreResult> result;
};

class RequestList {
 public:
  // Keeps a request alive for an operation, even if the request is deleted and its id is reused.
  class Hold {
   public:
    auto With(auto work) const {
      base::Lock hold(Get().lock_);
      return work(*request_);
    }

   private:
    friend class RequestList;
    std::shared_ptr<Request> request_;
  };

  // Returns the one list.
  static RequestList& Get();

  int32_t Start() EXCLUDES(lock_);
  int32_t End() EXCLUDES(lock_);

  int32_t Create(int32_t user_id, bool is_login_request) EXCLUDES(lock_);
  int32_t Delete(int32_t id) EXCLUDES(lock_);
  int32_t AbortAll() EXCLUDES(lock_);
  // Makes `taken` hold the request with that id.
  int32_t Take(int32_t id, Hold& taken) EXCLUDES(lock_);

  // Calls `work(request)` under the lock, and returns its result.
  int32_t With(int32_t id, auto work) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    const auto found = requests_.find(id);
    return found == requests_.end() ? KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT : work(*found->second);
  }

 private:
  base::Mutex lock_;
  bool started_ GUARDED_BY(lock_) = false;
  std::pmr::map<int32_t, std::shared_ptr<Request>> requests_ GUARDED_BY(lock_){Memory()};
};

// Calls `work(request)` under the lock, and returns its result.
int32_t WithRequest(int32_t id, auto work) { return RequestList::Get().With(id, work); }

// Sets a field of the request with that id.
template <typename Field>
int32_t SetField(int32_t id, Field Request::*field, const std::type_identity_t<Field>& value) {
  return WithRequest(id, [&](Request& request) {
    request.*field = value;
    return 0;
  });
}

// Stores a field of the request with that id in `value`.
int32_t GetField(int32_t id, auto Request::*field, int32_t* value) {
  if (value == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return WithRequest(id, [&](Request& request) {
    *value = request.*field;
    return 0;
  });
}

// Returns 1 if the field is set, and 0 if it is not or there is no such request.
int32_t HasField(int32_t id, auto Request::*field) {
  return WithRequest(id, [&](Request& request) { return request.*field ? 1 : 0; }) == 1;
}

}  // namespace KroYnManager
