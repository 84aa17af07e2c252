// The account manager as the rest of the process sees it: who is signed in, and their tokens.
//
//   const int32_t request = kroYnManagerHulCreateRequest();
//   const int32_t result = kroYnManagerHulGetHulToken(request, &online_id, &token, &id_token);
//   kroYnManagerHulDeleteRequest(request);
//
// One thread calls kroYnManagerHulInit and kroYnManagerHulTerm. All other calls are safe from any
// thread, even from a state callback.
//
// Results are 0 or more, or a code of yn_manager_error.h. Unless its comment says otherwise, a call
// fails with the first of these that applies: NOT_INITIALIZED; INVALID_ARGUMENT for a null pointer;
// USER_NOT_FOUND; and, where the user has to be signed in, NOT_SIGNED_UP or SIGNED_OUT. Outputs are
// written only on success. An online id is found only if its account belongs to this console's
// service environment.
#pragma once

#include <cstdint>

#include "yn/auth/account_info.h"
#include "yn/auth/tokens.h"
#include "yn_manager/data/records.h"
#include "yn_manager/data/yn_manager_error.h"

// Needs the settings, the user service, power control and kroYnArchInit. A start that fails leaves
// nothing behind.
int32_t kroYnManagerHulInit();
// Reads every local user's files. It is called once, and until then there are no users.
int32_t kroYnManagerHulInitSyncUsers();
// Aborts the blocking calls, and waits until they have returned. A callback must not call it.
int32_t kroYnManagerHulTerm();
// Makes a worker add and remove users, so that they match the user service's list.
int32_t kroYnManagerHulUpdateLocalUserState();

// ---- Users and their states

// Counts the users who pass the filter, a combination of KroYnManagerUserFilter bits.
int32_t kroYnManagerHulGetUserNum(int32_t filter, int32_t* count);
// Lists up to `max` users who pass the filter, and stores their number in `count`. For a user who
// isn't signed in, the `yn_id` and the `account_id` are zeros.
int32_t kroYnManagerHulGetUserList(int32_t filter, KroYnManagerUserInfo* list, int32_t max,
                                   int32_t* count);
// Always sets `logged_in` to 0; only kroYnManagerHulGetUserList fills it.
int32_t kroYnManagerHulGetUserInfo(const KroYnOnlineId* online_id, KroYnManagerUserInfo* info);
int32_t kroYnManagerHulGetUserState(const KroYnOnlineId* online_id, KroYnActiveSigninState* state);
int32_t kroYnManagerHulGetSigninState(int32_t user_id, KroYnSigninState* state);
int32_t kroYnManagerHulGetActiveSigninState(int32_t user_id, KroYnActiveSigninState* state);
// Returns 0 if the user is signed in and logged in, or if `flags` is 0. The flags (1 for signed up,
// 2 for signed in, 4 for logged in) only choose the error code of a failure. Nobody is logged in
// while the main processor sleeps, so here the call fails with any flag.
int32_t kroYnManagerHulCheckYnState(const KroYnOnlineId* online_id, int32_t flags);
// Signs the user out until the process starts again: the user's files stay as they are.
int32_t kroYnManagerHulSignout(int32_t user_id);

// ---- From one id to another

int32_t kroYnManagerHulOnlineId2UserId(const KroYnOnlineId* online_id, int32_t* user_id);
int32_t kroYnManagerHulYnId2UserId(const KroYnId* yn_id, int32_t* user_id);
int32_t kroYnManagerHulAccountId2UserId(const uint64_t* account_id, int32_t* user_id);
int32_t kroYnManagerHulMAccountId2UserId(const KroYnMAccountId* m_account_id, int32_t* user_id);
// Checks its pointers first, even if the manager isn't running.
int32_t kroYnManagerHulOnlineId2YnId(const KroYnOnlineId* online_id, KroYnId* yn_id);
// The user has to be signed in.
int32_t kroYnManagerHulGetOnlineId(int32_t user_id, KroYnOnlineId* online_id);
// The user may be signed out.
int32_t kroYnManagerHulGetOnlineIdInternal(int32_t user_id, KroYnOnlineId* online_id);
// The user has to be signed in.
int32_t kroYnManagerHulGetYnId(int32_t user_id, KroYnId* yn_id);
// The user may be signed out.
int32_t kroYnManagerHulGetYnIdInternal(int32_t user_id, KroYnId* yn_id);

// ---- The account, signed in or not

int32_t kroYnManagerHulGetAccountId(const KroYnOnlineId* online_id, uint64_t* account_id);
// Returns NOT_AVAILABLE for an account that has no such id.
int32_t kroYnManagerHulGetMAccountId(const KroYnOnlineId* online_id, KroYnMAccountId* m_account_id);
// `country` may be null.
int32_t kroYnManagerHulGetAccountCountry(const KroYnOnlineId* online_id, KroYnCountryCode* country);
int32_t kroYnManagerHulGetAccountDateOfBirth(const KroYnOnlineId* online_id, KroYnDate* date);
int32_t kroYnManagerHulIsSubAccount(const KroYnOnlineId* online_id, uint8_t* is_sub_account);
int32_t kroYnManagerHulIsSubAccountByUserId(int32_t user_id, uint8_t* is_sub_account);
// Reads the console's service environment.
int32_t kroYnManagerHulGetYnEnv(KroYnManagerYnEnv* environment);
// Reads the service environment that the user's token is for.
int32_t kroYnManagerHulGetAccountYnEnv(int32_t user_id, KroYnManagerYnEnv* environment);

// ---- State callbacks
//
// A state callback runs under none of the manager's locks, on whichever thread next leaves the
// manager. That is a worker, or a thread that makes any call, even an abort. A callback must
// therefore neither make a blocking call nor wait for a thread that calls the manager. A removed
// callback may still be called once, if an event was just being delivered.
//
// The calls that add a callback return its id, from 1 to 32, or TABLE_FULL. If the user id is -1 or
// the online id is null, the callback is for all users.

struct KroYnManagerBeforeSignoutArg {
  KroYnOnlineId online_id;
  const KroYnAccessToken* access_token;  // lasts as long as the call; null unless one was valid
};

using KroYnSigninStateCallback = void (*)(int32_t user_id, KroYnSigninState state, void* argument);
using KroYnActiveSigninStateCallback = void (*)(int32_t user_id, KroYnActiveSigninState state,
                                                void* argument);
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
// A token or ticket that expires within ten minutes is treated as missing. If it is missing, the
// result is NOT_CACHED, or NOT_AVAILABLE in the parental control functions.

int32_t kroYnManagerHulGetHulTokenNB(const KroYnOnlineId* online_id, KroYnAccessToken* token,
                                     KroYnIdToken* id_token);
// Has to be called when a service has refused a request with an access token, and when the push
// server has accepted a message with one. A refused or suspected token that is still cached is
// dropped, unless it is less than half a minute old and has never been accepted, and the next
// kroYnManagerHulGetHulToken gets a new one. If that is no better, there are ever longer pauses, of
// up to ten minutes, before another one is dropped. Once a token has been accepted, the next
// refusal counts as the first again.
int32_t kroYnManagerHulReportHulToken(const char* token, KroYnManagerTokenVerdict verdict);
// `*size` is the buffer's size before the call and the ticket's after it. If `buffer` is null, only
// the size is stored.
int32_t kroYnManagerHulGetTicketNB(const KroYnId* yn_id, char* buffer, uint32_t* size);
int32_t kroYnManagerHulGetParentalControlInfoNB(const KroYnOnlineId* online_id, int8_t* age,
                                                KroYnParentalControlInfo* info);
// Reads the user's parental control data. Only a sub-account can be restricted. For any other
// account, the call succeeds and stores zeros, even if nothing is cached.
int32_t kroYnManagerHulGetParentalControlFlag(const KroYnOnlineId* online_id,
                                              KroYnParentalControlInfo* info);

// ---- Requests
//
// A request id can be used for any number of blocking calls, but only one at a time. Once a call
// with it has needed a server, the id can only be used for that call's user. There can be 64 ids.
// If the id is unknown, a blocking call and kroYnManagerHulDeleteRequest return NOT_INITIALIZED,
// and all other calls return INVALID_ARGUMENT.

int32_t kroYnManagerHulCreateRequest();
// Aborts the call that is using the id, if any. In that case, the id is deleted when that call
// returns.
int32_t kroYnManagerHulDeleteRequest(int32_t request_id);
// Ends the call that is using the id with ABORTED. Every later call with it returns ABORTED too,
// unless the cache has the answer.
int32_t kroYnManagerHulAbortRequest(int32_t request_id);
// Reads the error that the server reported in the last call.
int32_t kroYnManagerHulGetServerError(int32_t request_id, KroYnManagerServerError* error);
// Deletes the last call's result. Callers don't need this, because every blocking call does it
// first.
int32_t kroYnManagerHulClearUsedFlag(int32_t request_id);
// Sets the time-outs in microseconds. 0 means the HTTP client's own.
int32_t kroYnManagerHulSetTimeout(int32_t request_id, int32_t resolve_retries,
                                  uint32_t resolve_timeout, uint32_t connect_timeout,
                                  uint32_t send_timeout, uint32_t receive_timeout);

// ---- Blocking calls, for a user who is signed in
//
// Unless the cache has the answer, such a call waits while a worker asks the updater and the
// servers. Each of these exchanges ends after a few minutes at the latest. If a server refuses the
// user, they are signed out, either temporarily or for good.

int32_t kroYnManagerHulGetHulToken(int32_t request_id, const KroYnOnlineId* online_id,
                                   KroYnAccessToken* token, KroYnIdToken* id_token);
// Gets a new token, whatever is cached.
int32_t kroYnManagerHulUpdateHulToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      KroYnAccessToken* token, KroYnIdToken* id_token);
// Gets a token with the main system's scopes, which is never cached. The user may be temporarily
// signed out.
int32_t kroYnManagerHulGetWebAppToken(int32_t request_id, const KroYnOnlineId* online_id,
                                      KroYnAccessToken* token, KroYnIdToken* id_token);
// `*size` is the buffer's size before the call and the ticket's after it. If `buffer` is null or
// `*size` is 0, only the ticket's size is stored.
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
// The coprocessor accepts no session, so this always fails, usually with BAD_ANSWER. The user may
// be signed out.
int32_t kroYnManagerHulValidateQrCodeSession(int32_t request_id, int32_t user_id,
                                             const KroYnQrCodeSession* session);
