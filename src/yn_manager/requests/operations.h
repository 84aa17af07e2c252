// The account manager's conversations with the servers; a part of core.h.
//
// An operation blocks its caller and stops at the first step that fails. It stores its code on the
// request and attaches its result, also after a failure, for the sake of the server's error. It
// returns that code, or KRO_YN_MANAGER_ERROR_ABORTED if the request has been aborted meanwhile. A
// request that has served an operation, or holds an answer from the cache, refuses the next until
// its used flag is cleared.
//
// Before a code or an access token is asked for, the updater is asked whether the system has to be
// updated first: KRO_YN_MANAGER_ERROR_SYSTEM_UPDATE_REQUIRED. No abort ends that wait.
#pragma once

#include <cstdint>

#include "yn/auth/tokens.h"
#include "yn_manager/data/records.h"

// As the coprocessor's client: tokens and the account for a refresh token, a ticket for an access
// token, and both.
int32_t kroYnManagerCoreUpdateAccessToken(int32_t request_id,
                                          const KroYnAccessToken* refresh_token);
int32_t kroYnManagerCoreUpdateTicket(int32_t request_id, const KroYnAccessToken* access_token);
int32_t kroYnManagerCoreUpdateAccessTokenAndTicket(int32_t request_id,
                                                   const KroYnAccessToken* refresh_token);

// The next four may also run on a login request, any number of times, and fill its result.

// As the system's client: password, SSO token, code, tokens, account. `session` is not read.
int32_t kroYnManagerCoreBind(int32_t request_id, const KroYnBindingSessionId* session,
                             const KroYnLoginId* login_id, const KroYnPassword* password,
                             uint64_t* account_id);
// The same, and then a refresh token for the coprocessor.
int32_t kroYnManagerCoreValidateCredential(int32_t request_id, const KroYnLoginId* login_id,
                                           const KroYnPassword* password, uint64_t* account_id);
// The same from the SSO token on.
int32_t kroYnManagerCoreCheckSignin(int32_t request_id, const KroYnSsoToken* sso_token,
                                    bool with_refresh_token);
// `scope` may be null. `unused` may not, though the code only comes through the getter.
int32_t kroYnManagerCoreGetAuthorizationCode(int32_t request_id, const KroYnSsoToken* sso_token,
                                             const KroYnClientId* client_id,
                                             const char* redirect_uri, const char* scope,
                                             KroYnAuthorizationCode* unused);

// Without asking the updater. `scope` and `state` may be null.
int32_t kroYnManagerCoreGetAuthorizationCodeRedirect(int32_t request_id,
                                                     const KroYnSsoToken* sso_token,
                                                     const KroYnClientId* client_id,
                                                     const char* redirect_uri, const char* scope,
                                                     const char* state);
// Tokens of the system's client, for the caller's scope.
int32_t kroYnManagerCoreGetAppAccessToken(int32_t request_id, const KroYnSsoToken* sso_token,
                                          const char* redirect_uri, const char* scope);
// The same; no other client's secret is known. It takes a used request too, and has no result of
// its own: the tokens are kept only by a login request.
int32_t kroYnManagerCoreGetAppAccessTokenByClientId(int32_t request_id,
                                                    const KroYnSsoToken* sso_token,
                                                    const KroYnClientId* client_id,
                                                    const char* redirect_uri, const char* scope);
// In place, and without a result object.
int32_t kroYnManagerCoreRefreshSsoToken(int32_t request_id, KroYnSsoToken* sso_token);

// Is an update forced up to `level`, which is 2 or 3? `title_id` may be null. With `as_error` one
// of that very level gives KRO_YN_MANAGER_ERROR_TITLE_SYSTEM_UPDATE_REQUIRED, and a lower one
// KRO_YN_MANAGER_ERROR_SYSTEM_UPDATE_REQUIRED.
int32_t kroYnManagerCoreCheckSystemUpdate(int32_t request_id, KroYnManagerSystemUpdateLevel level,
                                          const char* title_id, bool as_error, bool* required,
                                          KroYnManagerSystemUpdateLevel* required_level);

// The coprocessor asks no server for the rest, and reads none of their inputs.

// Finds no patch. The outputs may be null.
int32_t kroYnManagerCoreCheckTitlePatch(int32_t request_id, const char* title_id,
                                        const char* content_id, const char* version, bool as_error,
                                        bool* first, bool* second);
int32_t kroYnManagerCorePfAuth(int32_t request_id, int32_t number);
// KRO_YN_MANAGER_ERROR_BAD_ANSWER.
int32_t kroYnManagerCoreValidateQrCodeSession(int32_t request_id, const KroYnQrCodeSession* session,
                                              uint64_t* account_id);
// 0, and nothing is stored.
int32_t kroYnManagerCoreGetTitleToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      const KroYnTitleId* title_id, int32_t number,
                                      const KroYnAccessToken* access_token, KroYnTitleToken* token);
