// Operations on behalf of a user. They may have to ask a server.
//
// If a Begin returns 0, the operation's callback is called exactly once: on a worker, or before the
// Begin returns if the cache has the answer. If the Begin fails, the callback is never called.
//
// After the callback, the End reads the request. It writes the operation's `outcome` and, if that
// is a success, the outputs that are not null. Its own result only shows whether there was anything
// to read.
#pragma once

#include <cstdint>

#include "yn_manager/service/operation.h"

namespace KroYnManager {

// Gets the user's tokens and their account. The servers are always asked for all of that, so the
// operations that need only a part of it are aliases of this one.
int32_t BeginGetHulToken(const Operation& operation, const KroYnOnlineId& online_id);
inline constexpr auto& BeginGetVariableAccountInfo = BeginGetHulToken;
inline constexpr auto& BeginGetParentalControlInfo = BeginGetHulToken;
// Gets the user's tokens and account from the server, whatever is cached.
int32_t BeginUpdateHulToken(const Operation& operation, const KroYnOnlineId& online_id);

int32_t EndGetHulToken(const Operation& operation, int32_t* outcome, Grant* grant);
inline constexpr auto& EndUpdateHulToken = EndGetHulToken;
inline constexpr auto& EndGetVariableAccountInfo = EndGetHulToken;
inline constexpr auto& EndGetParentalControlInfo = EndGetHulToken;

int32_t BeginGetTicket(const Operation& operation, const KroYnOnlineId& online_id);
// Always returns 0.
int32_t EndGetTicket(const Operation& operation, int32_t* outcome, Ticket* ticket);

int32_t BeginGetWebAppToken(const Operation& operation, const KroYnOnlineId& online_id,
                            const char* redirect_uri, const char* scope);
// Fills only the tokens of the grant.
int32_t EndGetWebAppToken(const Operation& operation, int32_t* outcome, Grant* grant);

// `scope` may be null.
int32_t BeginGetAuthorizationCode(const Operation& operation, const KroYnOnlineId& online_id,
                                  const KroYnClientId& client_id, const char* redirect_uri,
                                  const char* scope);
int32_t EndGetAuthorizationCode(const Operation& operation, int32_t* outcome,
                                KroYnAuthorizationCode* code);

// ---- Parts of other operations

// Exchanges the user's refresh token for an access token. A command calls it on its worker. It
// looks up the refresh token only at that moment, since the previous command may have signed the
// user out.
int32_t UpdateAccessToken(const Job& job, Gate gate = Gate::kSignedIn);
// Queues a command that gets an authorisation code. `user_id` may be kNoUser for a login request.
int32_t QueueAuthorizationCode(const Operation& operation, int32_t user_id,
                               const KroYnClientId& client_id, const char* redirect_uri,
                               const char* scope);

}  // namespace KroYnManager
