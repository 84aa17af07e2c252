// Signing in. Users sign in on the main processor, so these functions never run in this process.
//
// The coprocessor can talk to the servers, but it can't store a single-sign-on token or a new
// account (user_data_store.h). Every call that would have to store one therefore fails with
// KRO_YN_MANAGER_ERROR_INTERNAL.
//
// A login request collects the data of an account, for a user or for kNoUser, until LoginBind binds
// the account to a user. LoginSvc::DeleteRequest deletes the request. operations.h explains how a
// Begin and its End work together.
#pragma once

#include <cstdint>

#include "yn_manager/service/operation.h"

struct KroYnManagerJsonUserInfo {
  uint64_t account_id;
  KroYnId yn_id;
};

namespace KroYnManager {

// Creates a login request and returns its id. If the user is signed in, the call signs them out
// instead, because the coprocessor lacks their single-sign-on token, and returns
// KRO_YN_MANAGER_ERROR_SIGNED_OUT.
int32_t CreateLoginRequest(LoginSvc& login, int32_t user_id);

// Stores the answers of the server's sign-in pages. If the cookie is empty, the request's token
// stays as it is.
int32_t LoginAddJsonInfo(LoginSvc& login, int32_t request_id, const char* sso_cookie,
                         const char* user_info);
// Binds the collected account to the user, who is added if necessary. Instead of a login request,
// it also accepts the request of a bind operation that has ended.
int32_t LoginBind(LoginSvc& login, int32_t request_id, int32_t user_id);

int32_t LoginGetEmail(int32_t request_id, KroYnLoginId& login_id);
// Reads the ids of the account, as far as they have been collected. Either output may be null.
int32_t LoginGetAccountInfo(int32_t request_id, uint64_t* account_id, KroYnOnlineId* online_id);

int32_t ParseJsonUserInfo(const char* user_info, KroYnManagerJsonUserInfo& info);
int32_t ParseIdToken(const char* id_token, KroYnIdTokenInfo& info);

// ---- Operations on a login request. They refuse any other request as an invalid argument.

int32_t BeginLoginValidateCredential(const Operation& operation, const KroYnLoginId& login_id,
                                     const KroYnPassword& password);
int32_t BeginLoginCheckSignin(const Operation& operation);
int32_t BeginLoginGetWebAccessToken(const Operation& operation);
int32_t BeginLoginGetAuthorizationCode(const Operation& operation, const KroYnClientId& client_id,
                                       const char* redirect_uri, const char* scope);

// ---- Operations on a plain request

int32_t BeginValidateQrCodeSession(const Operation& operation, int32_t user_id,
                                   const KroYnQrCodeSession& session);
int32_t BeginRevalidatePassword(const Operation& operation, int32_t user_id,
                                const KroYnLoginId& login_id, const KroYnPassword& password);

int32_t EndLoginGetWebAccessToken(const Operation& operation, int32_t* outcome, Grant* grant);
int32_t EndLoginGetAuthorizationCode(const Operation& operation, int32_t* outcome,
                                     KroYnAuthorizationCode* code);
// Ends an operation that has an outcome, but no other outputs.
int32_t EndSignin(const Operation& operation, int32_t* outcome);
inline constexpr auto& EndLoginValidateCredential = EndSignin;
inline constexpr auto& EndLoginCheckSignin = EndSignin;
inline constexpr auto& EndValidateQrCodeSession = EndSignin;
inline constexpr auto& EndRevalidatePassword = EndSignin;

}  // namespace KroYnManager
