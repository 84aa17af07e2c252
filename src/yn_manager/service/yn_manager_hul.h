// The account manager as the rest of the process sees it: who is signed in, and their tokens.
//
//   const int32_t request = kroYnManagerHulCreateRequest();
//   const int32_t result = kroYnManagerHulGetHulToken(request, &online_id, &token, &id_token);
//   kroYnManagerHulDeleteRequest(request);
//
// Start and end belong to one thread; all else is safe from any, also from a state callback.
//
// Results are 0 or more, or a code of yn_manager_error.h. Unless its comment says otherwise a call
// refuses in this order: NOT_INITIALIZED; INVALID_ARGUMENT for a null pointer; USER_NOT_FOUND; and,
// where the user must be signed in, NOT_SIGNED_UP or SIGNED_OUT. It writes only on success. An
// online id finds only accounts of this console's service environment.
#pragma once

#include <cstdint>

#include "yn/auth/account_info.h"
#include "yn/auth/tokens.h"
#include "yn_manager/data/records.h"
#include "yn_manager/data/yn_manager_error.h"

// After the settings, the user service, power control and kroYnArchInit. A start that fails leaves
// nothing behind.
int32_t kroYnManagerHulInit();
// Once: reads every local user's files. Until then there are no users.
int32_t kroYnManagerHulInitSyncUsers();
// Aborts the blocking calls and waits for them. Not from a callback.
int32_t kroYnManagerHulTerm();
// Has a worker bring the users into line with the user service's.
int32_t kroYnManagerHulUpdateLocalUserState();

// ---- Users and their states

// `filter`: bits of KroYnManagerUserFilter. The list has ids only for those who are signed in.
int32_t kroYnManagerHulGetUserNum(int32_t filter, int32_t* count);
int32_t kroYnManagerHulGetUserList(int32_t filter, KroYnManagerUserInfo* list, int32_t max,
                                   int32_t* count);
int32_t kroYnManagerHulGetUserInfo(const KroYnOnlineId* online_id, KroYnManagerUserInfo* info);
int32_t kroYnManagerHulGetUserState(const KroYnOnlineId* online_id, KroYnActiveSigninState* state);
int32_t kroYnManagerHulGetSigninState(int32_t user_id, KroYnSigninState* state);
int32_t kroYnManagerHulGetActiveSigninState(int32_t user_id, KroYnActiveSigninState* state);
// 0 when the user is what the `flags` ask: 1 signed up, 2 signed in, 4 logged in. Any of them also
// asks for a user who is signed in and logged in.
int32_t kroYnManagerHulCheckYnState(const KroYnOnlineId* online_id, int32_t flags);
// Until the process starts again: the files stay as they are.
int32_t kroYnManagerHulSignout(int32_t user_id);

// ---- From one id to another

int32_t kroYnManagerHulOnlineId2UserId(const KroYnOnlineId* online_id, int32_t* user_id);
int32_t kroYnManagerHulYnId2UserId(const KroYnId* yn_id, int32_t* user_id);
int32_t kroYnManagerHulAccountId2UserId(const uint64_t* account_id, int32_t* user_id);
int32_t kroYnManagerHulMAccountId2UserId(const KroYnMAccountId* m_account_id, int32_t* user_id);
// Tests its pointers before anything else.
int32_t kroYnManagerHulOnlineId2YnId(const KroYnOnlineId* online_id, KroYnId* yn_id);
// Of a user who is signed in; the "Internal" ones also of one who is signed out.
int32_t kroYnManagerHulGetOnlineId(int32_t user_id, KroYnOnlineId* online_id);
int32_t kroYnManagerHulGetOnlineIdInternal(int32_t user_id, KroYnOnlineId* online_id);
int32_t kroYnManagerHulGetYnId(int32_t user_id, KroYnId* yn_id);
int32_t kroYnManagerHulGetYnIdInternal(int32_t user_id, KroYnId* yn_id);

// ---- The account, signed in or not

int32_t kroYnManagerHulGetAccountId(const KroYnOnlineId* online_id, uint64_t* account_id);
// NOT_AVAILABLE for an account without one.
int32_t kroYnManagerHulGetMAccountId(const KroYnOnlineId* online_id, KroYnMAccountId* m_account_id);
// `country` may be null.
int32_t kroYnManagerHulGetAccountCountry(const KroYnOnlineId* online_id, KroYnCountryCode* country);
int32_t kroYnManagerHulGetAccountDateOfBirth(const KroYnOnlineId* online_id, KroYnDate* date);
int32_t kroYnManagerHulIsSubAccount(const KroYnOnlineId* online_id, uint8_t* is_sub_account);
int32_t kroYnManagerHulIsSubAccountByUserId(int32_t user_id, uint8_t* is_sub_account);
// The console's service environment, and the one that the user's token is for.
int32_t kroYnManagerHulGetYnEnv(KroYnManagerYnEnv* environment);
int32_t kroYnManagerHulGetAccountYnEnv(int32_t user_id, KroYnManagerYnEnv* environment);

// ---- State callbacks
//
// They run under none of the manager's locks, on whichever thread next leaves it: a worker, or that
// of any call, an abort too. So they must not make a blocking call, nor wait for a thread that
// calls the manager. One that is being delivered may still come after its removal. Add returns the
// callback's id, 1 to 32, or TABLE_FULL. User id -1 or a null online id: everybody.

struct KroYnManagerBeforeSignoutArg {
  KroYnOnlineId online_id;
  const KroYnAccessToken* access_token;  // for the time of the call; null unless one was valid
};

using KroYnSigninStateCallback = void (*)(int32_t user_id, KroYnSigninState state, void* argument);
using KroYnActiveSigninStateCallback = void (*)(int32_t user_id, KroYnActiveSigninState state,
                                                void* argument);
// Not for a change to "not signed up".
using KroYnUserStateCallback = void (*)(const KroYnOnlineId* online_id,
                                        KroYnActiveSigninState state, void* argument);
using KroYnBeforeSignoutCallback = void (*)(int32_t user_id,
                                            const KroYnManagerBeforeSignoutArg* info,
                                            void* argument);

int32_t kroYnManagerHulAddSigninStateCallback(int32_t user_id, KroYnSigninStateCallback callback,
                                              void* argument);
int32_t kroYnManagerHulAddActiveSigninStateCallback(int32_t user_id,
                                                    KroYnActiveSigninStateCallback callback,
                                                    void* argument);
int32_t kroYnManagerHulAddUserStateCallback(const KroYnOnlineId* online_id,
                                            KroYnUserStateCallback callback, void* argument);
int32_t kroYnManagerHulAddBeforeSignoutCallback(int32_t user_id,
                                                KroYnBeforeSignoutCallback callback,
                                                void* argument);
int32_t kroYnManagerHulRemoveSigninStateCallback(int32_t callback_id);
int32_t kroYnManagerHulRemoveActiveSigninStateCallback(int32_t callback_id);
int32_t kroYnManagerHulRemoveUserStateCallback(int32_t callback_id);
int32_t kroYnManagerHulRemoveBeforeSignoutCallback(int32_t callback_id);

// ---- From the cache, for a user who is signed in
//
// What expires within ten minutes counts as gone: NOT_CACHED, or NOT_AVAILABLE for parental
// control.

int32_t kroYnManagerHulGetHulTokenNB(const KroYnOnlineId* online_id, KroYnAccessToken* token,
                                     KroYnIdToken* id_token);
// `size` comes as the buffer's and leaves as the ticket's. A null `buffer` asks only for that.
int32_t kroYnManagerHulGetTicketNB(const KroYnId* yn_id, char* buffer, uint32_t* size);
int32_t kroYnManagerHulGetParentalControlInfoNB(const KroYnOnlineId* online_id, int8_t* age,
                                                KroYnParentalControlInfo* info);
// The same, but an account that is no sub-account is never restricted.
int32_t kroYnManagerHulGetParentalControlFlag(const KroYnOnlineId* online_id,
                                              KroYnParentalControlInfo* info);

// ---- Requests
//
// A request id serves one blocking call at a time, and any number in a row; once it has been to the
// server for a user it is that user's. There are 64. An unknown id gives a blocking call and Delete
// NOT_INITIALIZED, the others INVALID_ARGUMENT.

int32_t kroYnManagerHulCreateRequest();
// A call that is in flight is aborted, and takes the id with it when it returns.
int32_t kroYnManagerHulDeleteRequest(int32_t request_id);
// The call in flight ends with ABORTED, and so does every later one that the cache cannot answer.
// The look at the update list, with which an exchange begins, is not interrupted.
int32_t kroYnManagerHulAbortRequest(int32_t request_id);
// These three do not ask whether the manager runs: without it no id is known.
int32_t kroYnManagerHulGetServerError(int32_t request_id, KroYnManagerServerError* error);
int32_t kroYnManagerHulClearUsedFlag(int32_t request_id);
// In microseconds; 0 leaves the HTTP client's own.
int32_t kroYnManagerHulSetTimeout(int32_t request_id, int32_t resolve_retries,
                                  uint32_t resolve_timeout, uint32_t connect_timeout,
                                  uint32_t send_timeout, uint32_t receive_timeout);

// ---- Blocking calls, for a user who is signed in
//
// They wait, without a limit of their own, for a worker's exchange with the server, unless the
// cache has the answer. A server that refuses the user signs them out.

int32_t kroYnManagerHulGetHulToken(int32_t request_id, const KroYnOnlineId* online_id,
                                   KroYnAccessToken* token, KroYnIdToken* id_token);
// A new one, whatever is cached.
int32_t kroYnManagerHulUpdateHulToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      KroYnAccessToken* token, KroYnIdToken* id_token);
// With the main system's scopes; never cached. Also for a user who is temporarily signed out.
int32_t kroYnManagerHulGetWebAppToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      KroYnAccessToken* token, KroYnIdToken* id_token);
// `buffer` and `size` as with kroYnManagerHulGetTicketNB.
int32_t kroYnManagerHulGetTicket(int32_t request_id, const KroYnId* yn_id, char* buffer,
                                 uint32_t* size);
// `scope` may be null.
int32_t kroYnManagerHulGetAuthorizationCode(int32_t request_id, const KroYnOnlineId* online_id,
                                            const KroYnClientId* client_id,
                                            const char* redirect_uri, const char* scope,
                                            KroYnAuthorizationCode* code);
int32_t kroYnManagerHulGetAccountLanguage(int32_t request_id, const KroYnOnlineId* online_id,
                                          KroYnLanguageCode* language);
int32_t kroYnManagerHulGetParentalControlInfo(int32_t request_id, const KroYnOnlineId* online_id,
                                              int8_t* age, KroYnParentalControlInfo* info);
// Also for a user who is signed out. The coprocessor accepts no session: BAD_ANSWER.
int32_t kroYnManagerHulValidateQrCodeSession(int32_t request_id, int32_t user_id,
                                             const KroYnQrCodeSession* session);
