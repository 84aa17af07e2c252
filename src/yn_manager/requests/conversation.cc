#include "yn_manager/requests/conversation.h"

#include <cstring>

#include "base/scope_exit.h"
#include "base/text.h"
#include "common_lib/frame/event_flag.h"
#include "updater/core/upsrv.h"
#include "yn/auth/account_client.h"
#include "yn/auth/token_client.h"

namespace KroYnManager {
namespace {

using ServerError = KroYnAuthCoreServerError;

// ---- The token client and the account client, under the same names

// Creates a request of the token client, which has no time-outs to set.
int32_t Create(const KroYnAuthTokenConfig& config, const Request::Timeouts&,
               KroYnAuthTokenRequest** handle) {
  return kroYnAuthTokenCreateRequest(&config, handle);
}
int32_t Abort(KroYnAuthTokenRequest* handle) { return kroYnAuthTokenAbortRequest(handle); }
void Destroy(KroYnAuthTokenRequest* handle) { kroYnAuthTokenDestroyRequest(handle); }

int32_t Create(const KroYnAuthCoreConfig& config, const Request::Timeouts& timeouts,
               KroYnAuthCoreRequest** handle) {
  const int32_t result = kroYnAuthCoreCreateRequest(&config, handle);
  if (result < 0) return result;
  return kroYnAuthCoreSetTimeout(*handle, timeouts.resolve_retries, timeouts.resolve,
                                 timeouts.connect, timeouts.send, timeouts.receive);
}
int32_t Abort(KroYnAuthCoreRequest* handle) { return kroYnAuthCoreAbortRequest(handle); }
void Destroy(KroYnAuthCoreRequest* handle) { kroYnAuthCoreDestroyRequest(handle); }

KroYnManagerServerError Shortened(const ServerError& error) {
  KroYnManagerServerError kept = {error.is_error, error.http_status, error.code, {}, {}};
  base::CopyTerminated(kept.description, error.description);
  base::CopyTerminated(kept.name, error.key);
  return kept;
}

const char* UnlessEmpty(const char* text) {
  return text != nullptr && text[0] != '\0' ? text : nullptr;
}

}  // namespace

int32_t Conversation::Wait(auto abort, auto call) {
  int32_t result = request_.With([&](Request& request) {
    if (request.aborted) return KRO_YN_MANAGER_ERROR_ABORTED;
    if (request.abort_exchange) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
    request.abort_exchange = abort;
    return 0;
  });
  if (result < 0) return result;
  result = call();
  return request_.With([&](Request& request) {
    request.abort_exchange = nullptr;
    return request.UnlessAborted(result);
  });
}

int32_t Conversation::Pause(std::chrono::seconds time) {
  frame::EventFlag aborted;
  const auto abort = [&] {
    aborted.Set(1);
    return 0;
  };
  return Wait(abort, [&] {
    aborted.Wait(1, platform::After(time));
    return 0;
  });
}

template <typename Handle>
int32_t Conversation::Exchange(auto call) {
  Handle* handle = nullptr;
  const int32_t result = request_.With([&](Request& request) {
    return Create({Allocator(), request.http_context, request.http_template}, request.timeouts,
                  &handle);
  });
  if (result < 0) return result;
  base::ScopeExit end([&] { Destroy(handle); });
  ServerError error = {};
  const int32_t outcome =
      Wait([handle] { return Abort(handle); }, [&] { return call(handle, &error); });
  server_error_ = Shortened(error);
  return outcome;
}

int32_t Conversation::CheckSystemUpdate(KroYnManagerSystemUpdateLevel level, const char* title_id) {
  UpsrvUpdateChecker* checker = nullptr;
  int32_t result = kroUpsrvUpdateCheckCreateHandlerInt(&checker);
  if (result < 0) return result;
  if (checker == nullptr) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  base::ScopeExit end([&] { kroUpsrvUpdateCheckDestroyHandlerInt(checker); });

  KroUpsrvUpdateCheckParam param = {};
  param.forceLevel = static_cast<KroUpsrvUpdateCheckForceLevel>(level);
  param.mode = KRO_UPSRV_CHECK_MODE_CACHED_OR_FRESH;
  if (title_id != nullptr) base::CopyTerminated(param.titleId, {title_id, strnlen(title_id, 12)});
  KroUpsrvUpdateCheckResult finding = KRO_UPSRV_CHECK_RESULT_NONE;
  result = Wait([checker] { return kroUpsrvUpdateCheckCancelInt(checker); },
                [&] { return kroUpsrvUpdateCheckDoCheckSystemInt(checker, &param, &finding); });
  return result < 0 ? result : finding == KRO_UPSRV_CHECK_RESULT_UPDATE;
}

int32_t Conversation::RequireCurrentSystem() {
  const int32_t forced = CheckSystemUpdate(KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_SIGNIN, nullptr);
  return forced > 0 ? KRO_YN_MANAGER_ERROR_SYSTEM_UPDATE_REQUIRED : forced;
}

int32_t Conversation::Authenticate(const Client& client, const KroYnLoginId& login_id,
                                   const KroYnPassword& password, KroYnSsoToken& sso_token) {
  // The texts in the caller's records may lack their NULs.
  KroYnLoginId name = login_id;
  KroYnPassword secret = password;
  name.text[sizeof name.text - 1] = secret.text[sizeof secret.text - 1] = '\0';
  return Exchange<KroYnAuthCoreRequest>([&](auto* handle, ServerError* error) {
    return kroYnAuthCoreAuthenticate(handle, &client.id, &client.secret, name.text, secret.text,
                                     &sso_token, error);
  });
}

int32_t Conversation::RefreshSsoToken(const Client& client, KroYnSsoToken* sso_token) {
  return Exchange<KroYnAuthCoreRequest>([&](auto* handle, ServerError* error) {
    return kroYnAuthCoreRefreshSsoToken(handle, sso_token, &client.id, &client.secret, error);
  });
}

// Sends no console token, because the coprocessor has none.
int32_t Conversation::Authorize(const Authorization& asked, KroYnAuthorizationCode& code) {
  return Exchange<KroYnAuthCoreRequest>([&](auto* handle, ServerError* error) {
    return kroYnAuthCoreAuthorize(handle, asked.sso_token, &asked.client_id, asked.redirect_uri,
                                  UnlessEmpty(asked.scope), nullptr, 0, &code, error);
  });
}

int32_t Conversation::AuthorizeRedirect(const Authorization& asked, const char* state,
                                        Location& location) {
  const uint32_t capacity =
      strnlen(asked.redirect_uri, 2049) + (state == nullptr ? 0 : strnlen(state, 1025)) + 384;
  location.text = kro::yn::AllocateBuffer(&Allocator(), capacity);
  if (location.text == nullptr) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  location.text[0] = '\0';
  location.capacity = capacity;
  return Exchange<KroYnAuthCoreRequest>([&](auto* handle, ServerError* error) {
    return kroYnAuthCoreAuthorizeRedirect(
        handle, asked.sso_token, &asked.client_id, asked.redirect_uri, UnlessEmpty(asked.scope),
        UnlessEmpty(state), nullptr, 0, capacity, location.text.get(), error);
  });
}

int32_t Conversation::GrantByCode(const Client& client, const KroYnAuthorizationCode& code,
                                  const char* redirect_uri, Grant& grant, RefreshToken* refresh) {
  return Exchange<KroYnAuthTokenRequest>([&](auto* handle, ServerError* error) {
    return kroYnAuthTokenGetAuthToken(handle, &client.id, &client.secret, &code, redirect_uri,
                                      &grant.access_token, &grant.id_token,
                                      refresh == nullptr ? nullptr : &refresh->is_set,
                                      refresh == nullptr ? nullptr : &refresh->value, error);
  });
}

int32_t Conversation::GrantByRefreshToken(const Client& client,
                                          const KroYnAccessToken& refresh_token, Grant& grant) {
  // A new refresh token is ignored, since the coprocessor can't write the user's files.
  return Exchange<KroYnAuthTokenRequest>([&](auto* handle, ServerError* error) {
    return kroYnAuthTokenGetAuthTokenByRefreshToken(
        handle, &client.id, &client.secret, &refresh_token, client.scopes, &grant.access_token,
        &grant.id_token, error, nullptr, nullptr);
  });
}

int32_t Conversation::GetUserInfo(Grant& grant) {
  constexpr int32_t kUnauthorized = 401;
  constexpr std::chrono::seconds kPause{5};  // no longer, because other users may have to wait too
  const auto ask = [&] {
    return Exchange<KroYnAuthCoreRequest>([&](auto* handle, ServerError* error) {
      return kroYnAuthCoreUserInfo(handle, &grant.access_token, &grant.id_token, &grant.fixed,
                                   &grant.variable, &grant.parental, error);
    });
  };
  int32_t result = ask();
  if (result < 0 && server_error_.http_status == kUnauthorized) {
    result = Pause(kPause);
    if (result >= 0) result = ask();
  }
  // An account is of no use unless its id can be written as an address.
  char jid[320];  // with the longest domain
  return result < 0 ? result
                    : kroYnManagerUtilConvertYnIdToJid(&grant.fixed.yn_id, jid, sizeof jid);
}

int32_t Conversation::GetTicket(const KroYnAccessToken* access_token, Ticket& ticket) {
  return Exchange<KroYnAuthCoreRequest>([&](auto* handle, ServerError* error) {
    return kroYnAuthCoreGetTicket(handle, access_token, sizeof ticket.bytes, &ticket.size,
                                  ticket.bytes, error);
  });
}

}  // namespace KroYnManager
