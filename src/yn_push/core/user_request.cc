#include "yn_push/core/user_request.h"

#include <algorithm>

#include "yn_push/channel/id_counter.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/push_error.h"

namespace kro::yn::push {
namespace {

IdCounter user_request_ids;

}  // namespace

UserRequestList::UserRequestList()
    : open_(kroYnPushMemoryGetResource()), finished_(kroYnPushMemoryGetResource()) {}

int32_t UserRequestList::Register(const KroYnOnlineId& user, KroYnPushUserRequestCallback callback,
                                  void* argument) {
  base::Lock hold(mutex_);
  open_.push_back({user_request_ids.Next(), user, callback, argument});
  return open_.back().id;
}

bool UserRequestList::Unregister(int32_t id) {
  base::Lock hold(mutex_);
  return open_.remove_if([id](const UserRequest& request) { return request.id == id; }) > 0;
}

std::optional<KroYnOnlineId> UserRequestList::Start(int32_t id) {
  base::Lock hold(mutex_);
  const auto request = std::ranges::find(open_, id, &UserRequest::id);
  if (request == open_.end()) return std::nullopt;
  request->running = true;
  return request->user;
}

bool UserRequestList::FinishIf(int32_t result, auto fits) {
  if (result == KRO_YN_PUSH_ERROR_REQUEST_TIMEOUT) result = KRO_YN_PUSH_ERROR_USER_REQUEST_TIMEOUT;
  base::Lock hold(mutex_);
  const size_t before = open_.size();
  for (auto next = open_.begin(); next != open_.end();) {
    const auto request = next++;
    if (!fits(*request)) continue;
    request->result = result;
    finished_.splice(finished_.end(), open_, request);
  }
  return open_.size() != before;
}

bool UserRequestList::SetResult(int32_t id, int32_t result) {
  return FinishIf(result, [id](const UserRequest& request) { return request.id == id; });
}

void UserRequestList::SetResultOfRunning(const KroYnOnlineId& user, int32_t result) {
  FinishIf(result, [&user](const UserRequest& request) {
    return request.running && kroYnCmpOnlineId(&request.user, &user) == 0;
  });
}

void UserRequestList::SetFinishedAll(int32_t result) {
  FinishIf(result, [](const UserRequest&) { return true; });
}

void UserRequestList::ProcessFinishedRequest() {
  base::Lock hold(mutex_);
  while (!finished_.empty()) {
    const UserRequest request = finished_.front();
    finished_.pop_front();
    base::Unlock meanwhile(mutex_);
    request.callback(&request.user, request.id, request.result, request.argument);
  }
}

}  // namespace kro::yn::push
