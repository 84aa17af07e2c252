#include "yn_manager/requests/request_fields.h"

#include <utility>

#include "yn_manager/requests/request_list.h"

using namespace KroYnManager;

namespace {

// Calls `work(item)` with an item of the login request's result. `argument` is the caller's
// pointer, which must not be null.
template <typename Item>
int32_t WithItem(int32_t request_id, const void* argument, auto work) {
  if (argument == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return WithRequest(request_id, [&](Request& request) {
    KroYnManagerCoreResultLoginRequest* const result = request.login_result();
    if (result == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
    work(result->Get<Item>());
    return 0;
  });
}

template <typename Record>
int32_t GetMarked(int32_t request_id, Record* record, int32_t if_not_set) {
  bool is_set = false;
  const auto copy = [&](const Marked<Record>& item) {
    is_set = item.is_set;
    if (is_set) *record = item.value;
  };
  const int32_t result = WithItem<Marked<Record>>(request_id, record, copy);
  return result < 0 || is_set ? result : if_not_set;
}

template <typename Record>
int32_t SetMarked(int32_t request_id, const Record* record) {
  return WithItem<Marked<Record>>(request_id, record, [&](auto& item) { item = {true, *record}; });
}

}  // namespace

int32_t _kroYnManagerRequestSetResult(int32_t request_id, int32_t code,
                                      std::unique_ptr<KroYnManagerCoreResult> result) {
  return WithRequest(request_id,
                     [&](Request& request) { return request.Attach(code, std::move(result)); });
}

int32_t _kroYnManagerRequestSetReturnCache(int32_t request_id, int32_t from_cache) {
  return SetField(request_id, &Request::from_cache, from_cache != 0);
}

int32_t _kroYnManagerRequestIsReturnCache(int32_t request_id, int32_t* from_cache) {
  return GetField(request_id, &Request::from_cache, from_cache);
}

int32_t _kroYnManagerRequestSetHttpCtxId(int32_t request_id, int32_t http_context,
                                         int32_t http_template) {
  return WithRequest(request_id, [&](Request& request) {
    request.http_context = http_context;
    request.http_template = http_template;
    return 0;
  });
}

int32_t _kroYnManagerRequestSetLocalUserId(int32_t request_id, int32_t user_id) {
  return WithRequest(request_id, [&](Request& request) {
    if (request.user_id != kNoUser) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
    request.user_id = user_id;
    return 0;
  });
}

int32_t _kroYnManagerRequestGetLocalUserId(int32_t request_id, int32_t* user_id) {
  return GetField(request_id, &Request::user_id, user_id);
}

int32_t _kroYnManagerRequestCancel(int32_t request_id) {
  return WithRequest(request_id, [](Request& request) {
    request.canceled = true;
    return request.Abort();
  });
}

int32_t _kroYnManagerRequestIsAborted(int32_t request_id, int32_t* aborted) {
  return GetField(request_id, &Request::aborted, aborted);
}

int32_t _kroYnManagerRequestIsCanceled(int32_t request_id, int32_t* canceled) {
  return GetField(request_id, &Request::canceled, canceled);
}

int32_t _kroYnManagerRequestCheckAbortAndCanceled(int32_t request_id) {
  return WithRequest(request_id, [](Request& request) { return request.UnlessAborted(0); });
}

int32_t _kroYnManagerRequestReturnAbortOrCancel(int32_t result, int32_t request_id) {
  return HasField(request_id, &Request::aborted) ? KRO_YN_MANAGER_ERROR_ABORTED : result;
}

int32_t _kroYnManagerRequestIsLoginRequest(int32_t request_id) {
  return HasField(request_id, &Request::is_login_request);
}

int32_t _kroYnManagerRequestGetSsoToken(int32_t request_id, KroYnSsoToken* token) {
  return GetMarked(request_id, token, KRO_YN_MANAGER_ERROR_NOT_AVAILABLE);
}

int32_t _kroYnManagerRequestSetSsoToken(int32_t request_id, const KroYnSsoToken* token) {
  return SetMarked(request_id, token);
}

int32_t _kroYnManagerRequestGetEmail(int32_t request_id, KroYnLoginId* email) {
  if (email != nullptr) *email = {};
  return GetMarked(request_id, email, KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT);
}

int32_t _kroYnManagerRequestSetEmail(int32_t request_id, const KroYnLoginId* email) {
  return SetMarked(request_id, email);
}

int32_t _kroYnManagerRequestGetAccountId(int32_t request_id, uint64_t* account_id) {
  return WithItem<Grant>(request_id, account_id,
                         [&](const Grant& grant) { *account_id = grant.fixed.account_id; });
}

int32_t _kroYnManagerRequestGetAccountInfo(int32_t request_id, Grant* grant) {
  return WithItem<Grant>(request_id, grant, [&](const Grant& collected) { *grant = collected; });
}

int32_t _kroYnManagerRequestSetAccountInfo(int32_t request_id, const Grant* grant) {
  return WithItem<Grant>(request_id, grant, [&](Grant& collected) {
    collected.fixed = grant->fixed;
    collected.variable = grant->variable;
    collected.parental = grant->parental;
  });
}

int32_t _kroYnManagerRequestSetAccessToken(int32_t request_id, const Grant* grant) {
  return WithItem<Grant>(request_id, grant, [&](Grant& collected) {
    collected.access_token = grant->access_token;
    collected.id_token = grant->id_token;
  });
}

int32_t _kroYnManagerRequestGetAuthCode(int32_t request_id, KroYnAuthorizationCode* code) {
  return WithItem<KroYnAuthorizationCode>(request_id, code, [&](auto& item) { *code = item; });
}

int32_t _kroYnManagerRequestSetAuthCode(int32_t request_id, const KroYnAuthorizationCode* code) {
  return WithItem<KroYnAuthorizationCode>(request_id, code, [&](auto& item) { item = *code; });
}
