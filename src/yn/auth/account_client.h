// The account client. It signs a user in, gets an authorisation code for token_client.h, and uses
// the access token that token_client.h gets for the code. request.h describes the requests that its
// operations need. This process only asks for the account: users sign in on the main processor.
//
//   password --Authenticate--> SSO token --Authorize--> code --grant--> access token
//   access token --UserInfo--> account            access token --GetTicket--> ticket
//
// If a code, an address or a ticket is too long for its place, the result is
// KRO_YN_ERROR_OUT_OF_MEMORY. An SSO token that is too long is cut.
#pragma once

#include <cstdint>

#include "yn/auth/account_info.h"
#include "yn/auth/request.h"
#include "yn/auth/tokens.h"

// Gets a single-sign-on token for a user's name and password. `sso_token` may be null.
int32_t kroYnAuthCoreAuthenticate(KroYnAuthCoreRequest* request, const KroYnClientId* client_id,
                                  const KroYnClientSecret* client_secret, const char* user_name,
                                  const char* password, KroYnSsoToken* sso_token,
                                  KroYnAuthCoreServerError* server_error);
// Exchanges `sso_token` for a new one.
int32_t kroYnAuthCoreRefreshSsoToken(KroYnAuthCoreRequest* request, KroYnSsoToken* sso_token,
                                     const KroYnClientId* client_id,
                                     const KroYnClientSecret* client_secret,
                                     KroYnAuthCoreServerError* server_error);

// Gets an authorisation code for the client. Each of the texts and `code` may be null.
// `console_token` ends with a NUL; it is sent unless `console_token_length` is 0. If the server
// neither redirects nor refuses, the code is empty.
int32_t kroYnAuthCoreAuthorize(KroYnAuthCoreRequest* request, const KroYnSsoToken* sso_token,
                               const KroYnClientId* client_id, const char* redirect_uri,
                               const char* scope, const char* console_token,
                               uint32_t console_token_length, KroYnAuthorizationCode* code,
                               KroYnAuthCoreServerError* server_error);
// Gets an authorisation code for the client, in the form of the whole address that the server
// redirects to. `scope`, `state` and `console_token` may be null.
int32_t kroYnAuthCoreAuthorizeRedirect(KroYnAuthCoreRequest* request,
                                       const KroYnSsoToken* sso_token,
                                       const KroYnClientId* client_id, const char* redirect_uri,
                                       const char* scope, const char* state,
                                       const char* console_token, uint32_t console_token_length,
                                       uint32_t location_size, char* location,
                                       KroYnAuthCoreServerError* server_error);

// Gets the account that an access token is for. Each of the three records may be null, and they are
// written only on success. `id_token` is not read, but must not be null.
//
// Refusals by this server have other codes than refusals by the authorisation server:
// KRO_YN_AUTH_ERROR_SERVICE_END for the status 410, KRO_YN_AUTH_ERROR_SERVICE_DOWN for 503, and
// otherwise those of yn/ynext/json/server_error.h.
int32_t kroYnAuthCoreUserInfo(KroYnAuthCoreRequest* request, const KroYnAccessToken* access_token,
                              const KroYnIdToken* id_token, KroYnFixedAccountInfo* fixed,
                              KroYnVariableAccountInfo* variable,
                              KroYnParentalControlInfo* parental,
                              KroYnAuthCoreServerError* server_error);

// Gets a ticket for an access token. The ticket has to be shorter than `size`. ticket.h reads it.
int32_t kroYnAuthCoreGetTicket(KroYnAuthCoreRequest* request, const KroYnAccessToken* access_token,
                               uint32_t size, uint32_t* length, uint8_t* ticket,
                               KroYnAuthCoreServerError* server_error);

// Takes the SSO token out of a cookie's text, which is "name=value;...". The text ends at its NUL
// or after `max_length` bytes. `sso_token` may be null.
int32_t kroYnAuthCoreParseSsoCookie(const char* text, uint32_t max_length,
                                    KroYnSsoToken* sso_token);
// Reads user information from a text, which ends at its NUL or after `max_length` bytes. Only the
// account id, the online id, the domain and the region have to be there. Each of the records may be
// null.
int32_t kroYnAuthCoreParseJsonUserInfo(const char* text, uint32_t max_length,
                                       KroYnFixedAccountInfo* fixed,
                                       KroYnVariableAccountInfo* variable,
                                       KroYnParentalControlInfo* parental);
