// Completes a command after it has run: the server's answer is stored in the user's cache. The
// caller holds the login service's lock if the command belongs to a user.
#pragma once

#include <cstdint>

#include "yn_manager/service/users/user_context.h"

namespace KroYnManager {

// Defines how the commands of one kind are completed.
struct CommandType {
  // Stores the answer to a command that has succeeded, and returns the outcome. Null if there is
  // nothing to store.
  int32_t (*complete)(UserContext& user, int32_t request_id) = nullptr;
  // Whether a refusal by the server signs the user out.
  bool may_sign_out = false;
  // Whether the command signs in with a password. If the server refuses it with "invalid grant",
  // only the password was wrong.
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

// Completes a command that ended with `result`, and returns its outcome. If it succeeded, the
// server's answer is stored. If the server refused the user, and `type` allows it, the user is
// signed out. `user` is null for a command that belongs to no user; then neither happens.
int32_t CompleteCommand(const CommandType& type, UserContext* user, int32_t request_id,
                        int32_t result);

// Reads what a token exchange has left in the request. If the exchange has failed, returns its
// error.
int32_t ReadGrant(int32_t request_id, Grant& grant);

// Reads the ticket that an operation obtained, either alone or together with tokens.
int32_t ReadTicket(int32_t request_id, int32_t* outcome, Ticket* ticket);

// Signs the user in with an account that a server has confirmed. Always fails on this processor:
// the account files are read-only (user_data.h).
int32_t SigninByData(UserContext& user, const KroYnSsoToken& sso_token,
                     const KroYnFixedAccountInfo& account);

// Binds an account to the user: the one that a login request has collected, or the one that a bind
// operation has returned. Always fails on this processor: the account files are read-only
// (user_data.h).
int32_t BindCompleted(UserContext& user, int32_t request_id);

}  // namespace KroYnManager
