// The steps that operations are made of. Each is one exchange with a server, or one question to the
// updater. None begins on an aborted request, and each ends with KRO_YN_MANAGER_ERROR_ABORTED if
// the request has been aborted meanwhile.
#pragma once

#include <cstdint>

#include "yn/auth/request.h"
#include "yn_manager/requests/client.h"
#include "yn_manager/requests/request_list.h"

namespace KroYnManager {

class Conversation {
 public:
  // Every exchange overwrites `server_error`.
  Conversation(const RequestList::Hold& request, KroYnManagerServerError& server_error)
      : request_(request), server_error_(server_error) {}

  // 1 when an update of that level is forced, else 0.
  int32_t CheckSystemUpdate(KroYnManagerSystemUpdateLevel level, const char* title_id);
  // KRO_YN_MANAGER_ERROR_SYSTEM_UPDATE_REQUIRED when nobody may sign in without an update.
  int32_t RequireCurrentSystem();

  int32_t Authenticate(const Client& client, const KroYnLoginId& login_id,
                       const KroYnPassword& password, KroYnSsoToken& sso_token);
  int32_t RefreshSsoToken(const Client& client, KroYnSsoToken* sso_token);

  // An empty scope or state is none.
  struct Authorization {
    const KroYnSsoToken* sso_token;
    const KroYnClientId& client_id;
    const char* redirect_uri;
    const char* scope;
  };
  int32_t Authorize(const Authorization& asked, KroYnAuthorizationCode& code);
  int32_t AuthorizeRedirect(const Authorization& asked, const char* state, Location& location);

  // Each may be null.
  struct Tokens {
    KroYnAccessToken* access = nullptr;
    KroYnIdToken* id = nullptr;
    RefreshToken* refresh = nullptr;
  };
  int32_t GrantByCode(const Client& client, const KroYnAuthorizationCode& code,
                      const char* redirect_uri, const Tokens& tokens);
  int32_t GrantByRefreshToken(const Client& client, const KroYnAccessToken& refresh_token,
                              KroYnAccessToken& access_token, KroYnIdToken& id_token);

  int32_t GetUserInfo(const KroYnAccessToken& access_token, const KroYnIdToken& id_token,
                      KroYnFixedAccountInfo& fixed, KroYnVariableAccountInfo& variable,
                      KroYnParentalControlInfo& parental);
  int32_t GetTicket(const KroYnAccessToken* access_token, Ticket& ticket);

 private:
  template <typename Handle>
  int32_t Exchange(auto call);
  int32_t UnlessAborted(int32_t result) const;

  const RequestList::Hold& request_;
  KroYnManagerServerError& server_error_;
};

}  // namespace KroYnManager
