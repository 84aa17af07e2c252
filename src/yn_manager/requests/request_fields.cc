#include "yn_manager/requests/request_fields.h"

#include <utility>

#include "base/any_null.h"
#include "yn_manager/requests/request_list.h"

using namespace KroYnManager;

namespace {

using LoginResult = KroYnManagerCoreResultLoginRequest;

int32_t WithLoginResult(int32_t request_id, auto work) {
  return WithRequest(request_id, [&](Request& request) {
    LoginResult* const result = request.login_result();
    return result == nullptr ? KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT : work(*result);
  });
}

int32_t GetItems(int32_t request_id, auto*... items) {
  return WithLoginResult(request_id, [&](LoginResult& result) {
    result.CopyTo(items...);
    return 0;
  });
}

template <typename... Items>
int32_t SetItems(int32_t request_id, const Items*... items) {
  if (base::AnyNull(items...)) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return WithLoginResult(request_id, [&](LoginResult& result) {
    ((result.Get<Items>() = *items), ...);
    return 0;
  });
}

template <typename Record>
int32_t GetMarked(int32_t request_id, Record* record, int32_t if_not_set) {
  if (record == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return WithLoginResult(request_id, [&](LoginResult& result) {
    const auto& [is_set, value] = result.Get<Marked<Record>>();
    if (!is_set) return if_not_set;
    *record = value;
    return 0;
  });
}

template <typename Record>
int32_t SetMarked(int32_t request_id, const Record* record) {
  if (record == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  const Marked<Record> item = {true, *record};
  return SetItems(request_id, &item);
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
    if (request.user_id != -1) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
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
  if (account_id == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return WithLoginResult(request_id, [&](LoginResult& result) {
    *account_id = result.Get<KroYnFixedAccountInfo>().account_id;
    return 0;
  });
}

int32_t _kroYnManagerRequestGetAccountInfo(int32_t request_id, KroYnFixedAccountInfo* fixed,
                                           KroYnVariableAccountInfo* variable,
                                           KroYnParentalControlInfo* parental) {
  return GetItems(request_id, fixed, variable, parental);
}

int32_t _kroYnManagerRequestSetAccountInfo(int32_t request_id, const KroYnFixedAccountInfo* fixed,
                                           const KroYnVariableAccountInfo* variable,
                                           const KroYnParentalControlInfo* parental) {
  return SetItems(request_id, fixed, variable, parental);
}

int32_t _kroYnManagerRequestGetAccessToken(int32_t request_id, KroYnAccessToken* access_token,
                                           KroYnIdToken* id_token) {
  return GetItems(request_id, access_token, id_token);
}

int32_t _kroYnManagerRequestSetAccessToken(int32_t request_id, const KroYnAccessToken* access_token,
                                           const KroYnIdToken* id_token) {
  return SetItems(request_id, access_token, id_token);
}

int32_t _kroYnManagerRequestGetAuthCode(int32_t request_id, KroYnAuthorizationCode* code) {
  return GetItems(request_id, code);
}

int32_t _kroYnManagerRequestSetAuthCode(int32_t request_id, const KroYnAuthorizationCode* code) {
  return SetItems(request_id, code);
}
