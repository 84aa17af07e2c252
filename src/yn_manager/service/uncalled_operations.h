// Operations that nothing in this process begins: games and applications ask for them, and those
// run on the main processor. operations.h explains how a Begin and its End work together.
#pragma once

#include <cstdint>

#include "yn_manager/service/operation.h"

namespace KroYnManager {

// Gets new tokens for the user. It creates a request for that, which is deleted before the callback
// is called. The user may be temporarily signed out.
int32_t BeginUpdateAccessTokenInternal(LoginSvc& login, int32_t user_id, RequestCallback callback);

// Gets an authorisation code, as part of the address that the server redirects to. `scope` and
// `state` may be null.
int32_t BeginGetAuthorizationCodeRedirect(const Operation& operation,
                                          const KroYnOnlineId& online_id,
                                          const KroYnClientId& client_id, const char* redirect_uri,
                                          const char* scope, const char* state);
int32_t EndGetAuthorizationCodeRedirect(const Operation& operation, int32_t* outcome,
                                        uint32_t capacity, char* location);

// Gets the user's own access token if it isn't cached. No server gives the coprocessor a title's
// token, so the End finds nothing to read.
int32_t BeginGetGameTitleToken(const Operation& operation, const KroYnOnlineId& online_id,
                               const KroYnTitleId& title_id, int32_t number);
int32_t EndGetGameTitleToken(const Operation& operation, int32_t* outcome, KroYnTitleToken* token);

// Looks for a system update that the title needs. If `online_id` is null, it asks no server and
// finds none. If `as_error` is true and there is an update, the outcome is an error.
int32_t BeginCheckTitleSystemUpdate(const Operation& operation, const KroYnOnlineId* online_id,
                                    const char* title_id, bool as_error);
int32_t EndCheckTitleSystemUpdate(const Operation& operation, int32_t* outcome,
                                  SystemUpdate* update);
// Looks for a patch of the title, and never finds one.
int32_t BeginCheckTitlePatch(const Operation& operation, const KroYnOnlineId* online_id,
                             const char* title_id, const char* content_id, const char* version,
                             bool as_error);
int32_t EndCheckTitlePatch(const Operation& operation, int32_t* outcome, TitlePatch* patch);

// Runs on worker 0, since it belongs to no user.
int32_t BeginPfAuth(const Operation& operation, int32_t number);
int32_t EndPfAuth(const Operation& operation, int32_t* outcome);

}  // namespace KroYnManager
