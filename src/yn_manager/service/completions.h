// What becomes of a server's answer once a user's command has run: the steps that store it in the
// user's cache. They run under the login service's lock.
#pragma once

#include <cstdint>

#include "yn_manager/service/users/user_context.h"

namespace KroYnManager {

struct CommandType {
  // After a run that has succeeded; returns the outcome. Null: there is nothing to store.
  int32_t (*complete)(UserContext& user, int32_t request_id) = nullptr;
  // A refusal by the server signs the user out.
  bool may_sign_out = false;
  // It offers a password. "Invalid grant" then means a wrong one, and says nothing of the user.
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

// The outcome of a command that has ended with `result`. `user` is null for a system command.
int32_t CompleteCommand(const CommandType& type, UserContext* user, int32_t request_id,
                        int32_t result);

// Reads what a token exchange has left in the request; its failure is returned.
int32_t ReadGrant(int32_t request_id, Grant& grant);

// A getter for the ticket of either kind of ticket exchange.
int32_t ReadTicket(int32_t request_id, int32_t* outcome, uint32_t capacity, uint32_t* size,
                   char* buffer);

// Signs the user in with an account that a server has vouched for. It can only fail (user_data.h).
int32_t SigninByData(UserContext& user, const KroYnSsoToken& sso_token,
                     const KroYnFixedAccountInfo& account);

// Gives the user the account of a login request or of a bind. It can only fail, too.
int32_t BindCompleted(UserContext& user, int32_t request_id);

}  // namespace KroYnManager
