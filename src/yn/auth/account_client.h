// The account client: what comes before and after the grants of token_client.h. request.h has the
// rules of its operations.
//
//   password --Authenticate--> SSO token --Authorize--> code --grant--> access token
//   access token --UserInfo--> account            access token --GetTicket--> ticket
//
// KRO_YN_ERROR_OUT_OF_MEMORY also stands for a text that is too long for its place.
#pragma once

#include <cstdint>

#include "yn/auth/account_info.h"
#include "yn/auth/request.h"
#include "yn/auth/tokens.h"

// `sso_token` may be null.
int32_t kroYnAuthCoreAuthenticate(KroYnAuthCoreRequest* request, const KroYnClientId* client_id,
                                  const KroYnClientSecret* client_secret, const char* user_name,
                                  const char* password, KroYnSsoToken* sso_token,
                                  KroYnAuthCoreServerError* server_error);
// Replaces `sso_token`.
int32_t kroYnAuthCoreRefreshSsoToken(KroYnAuthCoreRequest* request, KroYnSsoToken* sso_token,
                                     const KroYnClientId* client_id,
                                     const KroYnClientSecret* client_secret,
                                     KroYnAuthCoreServerError* server_error);

// The texts and `code` may be null. The console's token is a terminated text, and is sent unless
// its length is given as 0. An answer that neither redirects nor refuses gives an empty code.
int32_t kroYnAuthCoreAuthorize(KroYnAuthCoreRequest* request, const KroYnSsoToken* sso_token,
                               const KroYnClientId* client_id, const char* redirect_uri,
                               const char* scope, const char* console_token,
                               uint32_t console_token_length, KroYnAuthorizationCode* code,
                               KroYnAuthCoreServerError* server_error);
// Authorizes as above, needs `redirect_uri`, and gives the whole address that the server redirects
// to.
int32_t kroYnAuthCoreAuthorizeRedirect(KroYnAuthCoreRequest* request,
                                       const KroYnSsoToken* sso_token,
                                       const KroYnClientId* client_id, const char* redirect_uri,
                                       const char* scope, const char* state,
                                       const char* console_token, uint32_t console_token_length,
                                       uint32_t location_size, char* location,
                                       KroYnAuthCoreServerError* server_error);

// The three records may be null, and are written only on success. Refusals are those of the web API
// (KRO_YN_SERVER_ERROR_CODE and its kin), not of the authorisation server.
int32_t kroYnAuthCoreUserInfo(KroYnAuthCoreRequest* request, const KroYnAccessToken* access_token,
                              const KroYnIdToken* id_token, KroYnFixedAccountInfo* fixed,
                              KroYnVariableAccountInfo* variable,
                              KroYnParentalControlInfo* parental,
                              KroYnAuthCoreServerError* server_error);

// The ticket has to be shorter than `size`. ticket.h reads it.
int32_t kroYnAuthCoreGetTicket(KroYnAuthCoreRequest* request, const KroYnAccessToken* access_token,
                               uint32_t size, uint32_t* length, uint8_t* ticket,
                               KroYnAuthCoreServerError* server_error);

// Takes the SSO token out of a cookie's text, which is "name=value;...". The text ends at its NUL
// or after `max_length` bytes. `sso_token` may be null.
int32_t kroYnAuthCoreParseSsoCookie(const char* text, uint32_t max_length,
                                    KroYnSsoToken* sso_token);
// Reads the user information that a caller has as a text, which ends at its NUL or after
// `max_length` bytes. Only the account id, the online id, the domain and the region have to be
// there. Each of the records may be null.
int32_t kroYnAuthCoreParseJsonUserInfo(const char* text, uint32_t max_length,
                                       KroYnFixedAccountInfo* fixed,
                                       KroYnVariableAccountInfo* variable,
                                       KroYnParentalControlInfo* parental);
