// Completes a user's command when it has run: it stores what the server has answered in the user's
// cache. That happens under the login service's lock.
#pragma once

#include <cstdint>

#include "yn_manager/service/users/user_context.h"

namespace KroYnManager {

// Says how the commands of one kind are completed.
struct CommandType {
  // Stores the answer of a command that has succeeded, and returns the outcome. Null if there is
  // nothing to store.
  int32_t (*complete)(UserContext& user, int32_t request_id) = nullptr;
  // Whether a refusal by the server signs the user out.
  bool may_sign_out = false;
  // Whether the command offers a password. The refusal "invalid grant" then means a wrong password,
  // and says nothing of the user.
  bool signs_in = false;
};

extern const CommandType kAccessTokenCommand;
extern const CommandType kTicketCommand;
extern const CommandType kAuthorizationCodeCommand;
extern const CommandType kSystemUpdateCommand;
extern const CommandType kCredentialCommand;
extern const CommandType kPasswordCommand;
extern const CommandType kCheckSigninCommand;
extern const CommandType kBindCommand;
extern const CommandType kPlainCommand;

// Returns the outcome of a command that has ended with `result`. `user` is null for a command of no
// user.
int32_t CompleteCommand(const CommandType& type, UserContext* user, int32_t request_id,
                        int32_t result);

// Reads what a token exchange has left in the request, or returns why the exchange has failed.
int32_t ReadGrant(int32_t request_id, Grant& grant);

// Reads the ticket, whether or not its exchange has brought tokens too.
int32_t ReadTicket(int32_t request_id, int32_t* outcome, Ticket* ticket);

// Signs the user in with an account that a server has vouched for. Always fails on this processor:
// the account files are read-only (user_data.h).
int32_t SigninByData(UserContext& user, const KroYnSsoToken& sso_token,
                     const KroYnFixedAccountInfo& account);

// Gives the user the account of a login request or of a bind. Always fails on this processor: the
// account files are read-only (user_data.h).
int32_t BindCompleted(UserContext& user, int32_t request_id);

}  // namespace KroYnManager
