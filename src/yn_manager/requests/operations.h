// The account manager's conversations with the servers; a part of core.h.
//
// An operation blocks its caller and stops at the first step that fails. It stores its result code
// and its result object in the request, even after a failure, because the object also has the
// server's error. It returns that code, or KRO_YN_MANAGER_ERROR_ABORTED if the request was aborted
// while it ran. A request that has been used for an operation, or has an answer from the cache,
// can't be used for another until its used flag is cleared.
//
// Before a code or an access token is asked for, the updater is asked whether the system has to be
// updated first. If so, the result is KRO_YN_MANAGER_ERROR_SYSTEM_UPDATE_REQUIRED.
#pragma once

#include <cstdint>

#include "yn/auth/tokens.h"
#include "yn_manager/data/records.h"

// Gets tokens and the account for a refresh token, as the coprocessor's client.
int32_t kroYnManagerCoreUpdateAccessToken(int32_t request_id,
                                          const KroYnAccessToken* refresh_token);
// Gets a ticket for an access token.
int32_t kroYnManagerCoreUpdateTicket(int32_t request_id, const KroYnAccessToken* access_token);
// Gets tokens and the account for a refresh token, and then a ticket.
int32_t kroYnManagerCoreUpdateAccessTokenAndTicket(int32_t request_id,
                                                   const KroYnAccessToken* refresh_token);

// ---- Operations that may also run on a login request, any number of times. They then store what
// they get in its result

// Exchanges the password for an SSO token, that token for a code, and the code for tokens, as the
// system's client. Then gets the account. `session` is not read.
int32_t kroYnManagerCoreBind(int32_t request_id, const KroYnBindingSessionId* session,
                             const KroYnLoginId* login_id, const KroYnPassword* password,
                             uint64_t* account_id);
// Does what kroYnManagerCoreBind does, and then gets a refresh token for the coprocessor.
int32_t kroYnManagerCoreValidateCredential(int32_t request_id, const KroYnLoginId* login_id,
                                           const KroYnPassword* password, uint64_t* account_id);
// Does what kroYnManagerCoreBind does, but already has the SSO token. If `with_refresh_token` is
// true, it then gets a refresh token for the coprocessor.
int32_t kroYnManagerCoreCheckSignin(int32_t request_id, const KroYnSsoToken* sso_token,
                                    bool with_refresh_token);
// Gets a code. It can only be read with the getter: `unused` isn't written, but must not be null.
// `scope` may be null.
int32_t kroYnManagerCoreGetAuthorizationCode(int32_t request_id, const KroYnSsoToken* sso_token,
                                             const KroYnClientId* client_id,
                                             const char* redirect_uri, const char* scope,
                                             KroYnAuthorizationCode* unused);

// ---- Operations for plain requests

// Gets the address that the server redirects to, without asking the updater. `scope` and `state`
// may be null.
int32_t kroYnManagerCoreGetAuthorizationCodeRedirect(int32_t request_id,
                                                     const KroYnSsoToken* sso_token,
                                                     const KroYnClientId* client_id,
                                                     const char* redirect_uri, const char* scope,
                                                     const char* state);
// Gets tokens for the caller's scope, as the system's client.
int32_t kroYnManagerCoreGetAppAccessToken(int32_t request_id, const KroYnSsoToken* sso_token,
                                          const char* redirect_uri, const char* scope);
// Gets tokens as the client with that id. That has to be the system's client, since no other
// client's secret is known. The request may have been used before. Only a login request keeps the
// tokens.
int32_t kroYnManagerCoreGetAppAccessTokenByClientId(int32_t request_id,
                                                    const KroYnSsoToken* sso_token,
                                                    const KroYnClientId* client_id,
                                                    const char* redirect_uri, const char* scope);
// Replaces `sso_token` with a new one, and leaves no result object.
int32_t kroYnManagerCoreRefreshSsoToken(int32_t request_id, KroYnSsoToken* sso_token);

// Looks for a forced update up to `level`, which is 2 or 3. `title_id` may be null. If `as_error`
// is true, the result is KRO_YN_MANAGER_ERROR_TITLE_SYSTEM_UPDATE_REQUIRED for an update of exactly
// that level, and KRO_YN_MANAGER_ERROR_SYSTEM_UPDATE_REQUIRED for one of a lower level.
int32_t kroYnManagerCoreCheckSystemUpdate(int32_t request_id, KroYnManagerSystemUpdateLevel level,
                                          const char* title_id, bool as_error, bool* required,
                                          KroYnManagerSystemUpdateLevel* required_level);

// ---- Operations for which the coprocessor asks no server. Their inputs are not read.

// Never finds a patch. The outputs may be null.
int32_t kroYnManagerCoreCheckTitlePatch(int32_t request_id, const char* title_id,
                                        const char* content_id, const char* version, bool as_error,
                                        bool* first, bool* second);
int32_t kroYnManagerCorePfAuth(int32_t request_id, int32_t number);
// Always returns KRO_YN_MANAGER_ERROR_BAD_ANSWER.
int32_t kroYnManagerCoreValidateQrCodeSession(int32_t request_id, const KroYnQrCodeSession* session,
                                              uint64_t* account_id);
// Returns 0 and stores nothing.
int32_t kroYnManagerCoreGetTitleToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      const KroYnTitleId* title_id, int32_t number,
                                      const KroYnAccessToken* access_token, KroYnTitleToken* token);
