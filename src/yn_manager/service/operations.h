// The operations for a user that may need a server.
//
// A Begin that returns 0 is followed by exactly one call of the operation's callback: on a worker,
// or before it returns when the cache has the answer. One that refuses is followed by none. After
// the callback the End reads the request: it writes the operation's `outcome`, and the outputs that
// are not null if that is a success. Its own result only tells whether there was anything to read.
#pragma once

#include <cstdint>

#include "yn_manager/service/operation.h"

namespace KroYnManager {

// One exchange brings the token and all that is known of the account, so they begin alike.
int32_t BeginGetHulToken(const Operation& operation, const KroYnOnlineId& online_id);
inline constexpr auto& BeginGetVariableAccountInfo = BeginGetHulToken;
inline constexpr auto& BeginGetParentalControlInfo = BeginGetHulToken;
// Whatever is cached.
int32_t BeginUpdateHulToken(const Operation& operation, const KroYnOnlineId& online_id);
// The same on a request of its own, which is gone by the time of the callback. Also for a user who
// is temporarily signed out.
int32_t BeginUpdateAccessTokenInternal(LoginSvc& login, int32_t user_id, RequestCallback callback);

int32_t EndGetHulToken(const Operation& operation, int32_t* outcome, KroYnAccessToken* token,
                       KroYnIdToken* id_token);
inline constexpr auto& EndUpdateHulToken = EndGetHulToken;
int32_t EndGetVariableAccountInfo(const Operation& operation, int32_t* outcome,
                                  KroYnVariableAccountInfo* info);
int32_t EndGetParentalControlInfo(const Operation& operation, int32_t* outcome, int8_t* age,
                                  KroYnParentalControlInfo* info);

int32_t BeginGetTicket(const Operation& operation, const KroYnOnlineId& online_id);
// Always returns 0. A null `buffer` asks only for the size.
int32_t EndGetTicket(const Operation& operation, int32_t* outcome, uint32_t capacity, char* buffer,
                     uint32_t* size);

int32_t BeginGetWebAppToken(const Operation& operation, const KroYnOnlineId& online_id,
                            const char* redirect_uri, const char* scope);
int32_t EndGetWebAppToken(const Operation& operation, int32_t* outcome, KroYnAccessToken* token,
                          KroYnIdToken* id_token);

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

// Fetches the user's own token if need be; no server gives the coprocessor a title's, so the End
// finds nothing to read.
int32_t BeginGetGameTitleToken(const Operation& operation, const KroYnOnlineId& online_id,
                               const KroYnTitleId& title_id, int32_t number);
int32_t EndGetGameTitleToken(const Operation& operation, int32_t* outcome, KroYnTitleToken* token);

// With a null `online_id` both find nothing, at once and for nobody. With `as_error` what they find
// is the outcome.
int32_t BeginCheckTitleSystemUpdate(const Operation& operation, const KroYnOnlineId* online_id,
                                    const char* title_id, bool as_error);
int32_t EndCheckTitleSystemUpdate(const Operation& operation, int32_t* outcome, bool* required,
                                  KroYnManagerSystemUpdateLevel* level);
int32_t BeginCheckTitlePatch(const Operation& operation, const KroYnOnlineId* online_id,
                             const char* title_id, const char* content_id, const char* version,
                             bool as_error);
int32_t EndCheckTitlePatch(const Operation& operation, int32_t* outcome, bool* has_patch,
                           bool* is_required);

// On worker 0.
int32_t BeginPfAuth(const Operation& operation, int32_t number);
int32_t EndPfAuth(const Operation& operation, int32_t* outcome);

// For the login requests, whose user may be kNoUser.
int32_t QueueAuthorizationCode(const Operation& operation, int32_t user_id,
                               const KroYnClientId& client_id, const char* redirect_uri,
                               const char* scope);

}  // namespace KroYnManager
