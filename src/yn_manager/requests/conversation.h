// The steps that operations are made of. Each step is one exchange with a server, or one question
// to the updater. An abort of the request ends the current step with KRO_YN_MANAGER_ERROR_ABORTED,
// and every later step returns that too.
#pragma once

#include <chrono>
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

  // Returns 1 if an update of that level is forced, and 0 if not.
  int32_t CheckSystemUpdate(KroYnManagerSystemUpdateLevel level, const char* title_id);
  // Returns KRO_YN_MANAGER_ERROR_SYSTEM_UPDATE_REQUIRED if nobody may sign in before an update.
  int32_t RequireCurrentSystem();

  int32_t Authenticate(const Client& client, const KroYnLoginId& login_id,
                       const KroYnPassword& password, KroYnSsoToken& sso_token);
  int32_t RefreshSsoToken(const Client& client, KroYnSsoToken* sso_token);

  // The inputs of Authorize and AuthorizeRedirect. An empty scope is the same as none.
  struct Authorization {
    const KroYnSsoToken* sso_token;
    const KroYnClientId& client_id;
    const char* redirect_uri;
    const char* scope;
  };
  int32_t Authorize(const Authorization& asked, KroYnAuthorizationCode& code);
  int32_t AuthorizeRedirect(const Authorization& asked, const char* state, Location& location);

  // Fills the tokens of `grant`. `refresh` may be null.
  int32_t GrantByCode(const Client& client, const KroYnAuthorizationCode& code,
                      const char* redirect_uri, Grant& grant, RefreshToken* refresh);
  // Fills the tokens of `grant`.
  int32_t GrantByRefreshToken(const Client& client, const KroYnAccessToken& refresh_token,
                              Grant& grant);
  // Uses the tokens of `grant` to ask for the account, and fills the rest of `grant`. The account
  // server may not know a new token yet. If it refuses the token, it is asked once more.
  int32_t GetUserInfo(Grant& grant);
  int32_t GetTicket(const KroYnAccessToken* access_token, Ticket& ticket);

 private:
  // Calls `call()`, which blocks. If the request is aborted while it runs, the abort calls
  // `abort()`.
  int32_t Wait(auto abort, auto call);
  // Makes one exchange: creates a request of the token client or the account client (`Handle`), and
  // calls `call(handle, server_error)` with it.
  template <typename Handle>
  int32_t Exchange(auto call);

  // Sleeps for that time, or until the request is aborted.
  int32_t Pause(std::chrono::seconds time);

  const RequestList::Hold& request_;
  KroYnManagerServerError& server_error_;
};

}  // namespace KroYnManager
