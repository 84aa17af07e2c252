#include "yn_manager/service/blocking_requests.h"

#include <algorithm>

#include "yn_manager/data/yn_manager_error.h"
#include "yn_manager/requests/core.h"

namespace KroYnManager {
namespace {

constexpr uint64_t kCompleted = 1;

}  // namespace

int32_t BlockingRequestMgr::CreateRequest() {
  base::Lock hold(mutex_);
  if (ended_) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  const auto place = std::ranges::find(requests_, 0, &Request::id);
  if (place == requests_.end()) return KRO_YN_MANAGER_ERROR_TOO_MANY_REQUESTS;
  const int32_t id = kroYnManagerCoreCreateRequest();
  if (id > 0) place->id = id;
  return id;
}

int32_t BlockingRequestMgr::DeleteRequest(int32_t request_id) {
  base::Lock hold(mutex_);
  Request* const request = Find(request_id);
  if (request == nullptr) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  Delete(*request);
  return 0;
}

int32_t BlockingRequestMgr::AbortRequest(int32_t request_id) {
  base::Lock hold(mutex_);
  Request* const request = Find(request_id);
  return request == nullptr ? KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT : Abort(*request);
}

void BlockingRequestMgr::Term() {
  base::Lock hold(mutex_);
  ended_ = true;
  for (Request& request : requests_) {
    if (request.id != 0) Delete(request);
  }
  freed_.Wait(mutex_, [this]() REQUIRES(mutex_) {
    return std::ranges::all_of(requests_, [](const Request& request) { return request.id == 0; });
  });
}

int32_t BlockingRequestMgr::BeginRequest(int32_t request_id, Request** found) {
  base::Lock hold(mutex_);
  Request* const request = Find(request_id);
  if (request == nullptr || request->deleted) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  if (request->in_call) return KRO_YN_MANAGER_ERROR_REQUEST_IN_USE;
  request->in_call = true;
  ++request->holders;
  // The result of the last call is deleted first, since it may be another user's.
  kroYnManagerCoreRequestClearUsedFlag(request_id);
  *found = request;
  return 0;
}

void BlockingRequestMgr::EndRequest(Request& request) {
  base::Lock hold(mutex_);
  request.in_call = false;
  --request.holders;
  FreeIfDone(request);
}

BlockingRequestMgr::Request* BlockingRequestMgr::Find(int32_t request_id) {
  const auto found = std::ranges::find(requests_, request_id, &Request::id);
  return request_id == 0 || found == requests_.end() ? nullptr : &*found;
}

int32_t BlockingRequestMgr::Abort(Request& request) {
  const int32_t id = request.id;
  int32_t result = 0;
  ++request.holders;
  {
    base::Unlock meanwhile(mutex_);  // Abort completes a waiting command on this thread
    result = workers_.Abort(id);
  }
  --request.holders;
  FreeIfDone(request);
  return result;
}

void BlockingRequestMgr::Delete(Request& request) {
  request.deleted = true;
  if (request.in_call) {
    Abort(request);
  } else {
    FreeIfDone(request);
  }
}

void BlockingRequestMgr::FreeIfDone(Request& request) {
  if (!request.deleted || request.holders > 0) return;
  kroYnManagerCoreDeleteRequest(request.id);
  request.id = 0;
  request.deleted = false;
  if (ended_) freed_.NotifyAll();
}

RequestCallback BlockingCall::callback() const {
  const auto wake = [](int32_t, int32_t, void* completion) {
    static_cast<frame::EventFlag*>(completion)->Set(kCompleted);
  };
  return {wake, &request_->completion};
}

void BlockingCall::Wait() const {
  while (request_->completion.Take(kCompleted) == 0) request_->completion.Wait(kCompleted);
}

}  // namespace KroYnManager
