// The operations for a user that may need a server.
//
// A Begin that returns 0 is followed by exactly one call of the operation's callback. The call
// comes on a worker, or before the Begin returns if the cache has the answer. A Begin that refuses
// is followed by no call.
//
// After the callback the End reads the request. It writes the operation's `outcome` and, after a
// success, the outputs that are not null. Its own result only tells whether there was anything to
// read.
#pragma once

#include <cstdint>

#include "yn_manager/service/operation.h"

namespace KroYnManager {

// Gets the user's tokens and all that is known of their account. One exchange brings it all, so
// every operation that wants a part of it is this one.
int32_t BeginGetHulToken(const Operation& operation, const KroYnOnlineId& online_id);
inline constexpr auto& BeginGetVariableAccountInfo = BeginGetHulToken;
inline constexpr auto& BeginGetParentalControlInfo = BeginGetHulToken;
// Does the same, but always asks the server.
int32_t BeginUpdateHulToken(const Operation& operation, const KroYnOnlineId& online_id);
// Does the same on a request of its own, which is gone by the time of the callback. The user may be
// temporarily signed out.
int32_t BeginUpdateAccessTokenInternal(LoginSvc& login, int32_t user_id, RequestCallback callback);

int32_t EndGetHulToken(const Operation& operation, int32_t* outcome, Grant* grant);
inline constexpr auto& EndUpdateHulToken = EndGetHulToken;
inline constexpr auto& EndGetVariableAccountInfo = EndGetHulToken;
inline constexpr auto& EndGetParentalControlInfo = EndGetHulToken;

int32_t BeginGetTicket(const Operation& operation, const KroYnOnlineId& online_id);
// Always returns 0.
int32_t EndGetTicket(const Operation& operation, int32_t* outcome, Ticket* ticket);

int32_t BeginGetWebAppToken(const Operation& operation, const KroYnOnlineId& online_id,
                            const char* redirect_uri, const char* scope);
// Gives only the tokens of the grant.
int32_t EndGetWebAppToken(const Operation& operation, int32_t* outcome, Grant* grant);

// `scope` and `state` may be null.
int32_t BeginGetAuthorizationCode(const Operation& operation, const KroYnOnlineId& online_id,
                                  const KroYnClientId& client_id, const char* redirect_uri,
                                  const char* scope);
int32_t EndGetAuthorizationCode(const Operation& operation, int32_t* outcome,
                                KroYnAuthorizationCode* code);
int32_t BeginGetAuthorizationCodeRedirect(const Operation& operation,
                                          const KroYnOnlineId& online_id,
                                          const KroYnClientId& client_id, const char* redirect_uri,
                                          const char* scope, const char* state);
int32_t EndGetAuthorizationCodeRedirect(const Operation& operation, int32_t* outcome,
                                        uint32_t capacity, char* location);

// Fetches the user's own token if need be. No server gives the coprocessor a title's token, so the
// End finds nothing to read.
int32_t BeginGetGameTitleToken(const Operation& operation, const KroYnOnlineId& online_id,
                               const KroYnTitleId& title_id, int32_t number);
int32_t EndGetGameTitleToken(const Operation& operation, int32_t* outcome, KroYnTitleToken* token);

// Looks for an update that the title needs. Without an `online_id` it finds none, and asks nobody.
// With `as_error` an update that is found becomes the outcome.
int32_t BeginCheckTitleSystemUpdate(const Operation& operation, const KroYnOnlineId* online_id,
                                    const char* title_id, bool as_error);
int32_t EndCheckTitleSystemUpdate(const Operation& operation, int32_t* outcome,
                                  SystemUpdate* update);
// Looks for a patch of the title, and never finds one.
int32_t BeginCheckTitlePatch(const Operation& operation, const KroYnOnlineId* online_id,
                             const char* title_id, const char* content_id, const char* version,
                             bool as_error);
int32_t EndCheckTitlePatch(const Operation& operation, int32_t* outcome, TitlePatch* patch);

// Runs on worker 0, since it is about no user.
int32_t BeginPfAuth(const Operation& operation, int32_t number);
int32_t EndPfAuth(const Operation& operation, int32_t* outcome);

// Queues the command behind BeginGetAuthorizationCode. A login request's user may be kNoUser.
int32_t QueueAuthorizationCode(const Operation& operation, int32_t user_id,
                               const KroYnClientId& client_id, const char* redirect_uri,
                               const char* scope);

}  // namespace KroYnManager
