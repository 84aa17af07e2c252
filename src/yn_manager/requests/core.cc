#include "yn_manager/requests/core.h"

#include "platform/log.h"
#include "yn_manager/requests/request_list.h"

using namespace KroYnManager;

namespace {

int32_t GetResultField(int32_t request_id, auto field, auto* value) {
  if (value == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return WithRequest(request_id, [&](Request& request) {
    if (request.result == nullptr) return KRO_YN_MANAGER_ERROR_INTERNAL;
    *value = *request.result.*field;
    return 0;
  });
}

}  // namespace

int32_t kroYnManagerCoreInit() {
  const int32_t result = RequestList::Get().Start();
  if (result < 0) platform::Log("[YnMgrCore\t] %s() Already initialized\n", __func__);
  return result;
}

int32_t kroYnManagerCoreTerm() { return RequestList::Get().End(); }

int32_t kroYnManagerCoreCreateRequest() { return RequestList::Get().Create(kNoUser, false); }

int32_t kroYnManagerCoreCreateLoginRequest(int32_t user_id) {
  return RequestList::Get().Create(user_id, true);
}

int32_t kroYnManagerCoreDeleteRequest(int32_t request_id) {
  return RequestList::Get().Delete(request_id);
}

int32_t kroYnManagerCoreAbortRequest(int32_t request_id) {
  return WithRequest(request_id, [](Request& request) { return request.Abort(); });
}

int32_t _kroYnManagerAbortRequestList() { return RequestList::Get().AbortAll(); }

int32_t kroYnManagerCoreSetTimeout(int32_t request_id, int32_t resolve_retries,
                                   uint32_t resolve_timeout, uint32_t connect_timeout,
                                   uint32_t send_timeout, uint32_t receive_timeout) {
  return SetField(
      request_id, &Request::timeouts,
      {resolve_retries, resolve_timeout, connect_timeout, send_timeout, receive_timeout});
}

int32_t kroYnManagerCoreSetResultCode(int32_t request_id, int32_t code) {
  return SetField(request_id, &Request::code, code);
}

int32_t kroYnManagerCoreGetResultCode(int32_t request_id, int32_t* code) {
  return GetField(request_id, &Request::code, code);
}

int32_t kroYnManagerCoreGetServerError(int32_t request_id, KroYnManagerServerError* error) {
  if (error != nullptr) *error = {};
  return GetResultField(request_id, &KroYnManagerCoreResult::server_error, error);
}

int32_t kroYnManagerCoreRequestGetResultType(int32_t request_id, KroYnManagerCoreResultType* type) {
  return GetResultField(request_id, &KroYnManagerCoreResult::type, type);
}

int32_t kroYnManagerCoreRequestIsSetResult(int32_t request_id) {
  return HasField(request_id, &Request::result);
}

int32_t kroYnManagerCoreRequestIsUsed(int32_t request_id) {
  return HasField(request_id, &Request::used);
}

int32_t kroYnManagerCoreRequestClearUsedFlag(int32_t request_id) {
  return WithRequest(request_id, [](Request& request) {
    request.used = request.from_cache = false;
    request.result = nullptr;
    return 0;
  });
}
