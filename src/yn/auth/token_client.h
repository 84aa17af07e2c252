// The token client. It gets access tokens from the authorisation server, by OAuth 2.0 grants.
// request.h describes the requests that its operations need.
#pragma once

#include <cstdint>

#include "yn/auth/request.h"
#include "yn/auth/tokens.h"

// Exchanges an authorisation code for tokens. `redirect_uri` and each of the outputs may be null.
// `has_refresh_token` is set to true if a refresh token has come, and otherwise stays unchanged.
//
// If an access token or refresh token is too long for its record, the result is
// KRO_YN_AUTH_ERROR_BAD_ANSWER; an id token is cut. After a failure the outputs hold what had been
// read until then.
int32_t kroYnAuthTokenGetAuthToken(KroYnAuthTokenRequest* request, const KroYnClientId* client_id,
                                   const KroYnClientSecret* client_secret,
                                   const KroYnAuthorizationCode* code, const char* redirect_uri,
                                   KroYnAccessToken* access_token, KroYnIdToken* id_token,
                                   bool* has_refresh_token, KroYnAccessToken* refresh_token,
                                   KroYnAuthTokenServerError* server_error);
// Exchanges a refresh token for an access token, and perhaps a new refresh token. `scope` and each
// of the outputs may be null. The answer need not have an id token, so `id_token` is cleared first.
// Otherwise the outputs are written as by kroYnAuthTokenGetAuthToken.
int32_t kroYnAuthTokenGetAuthTokenByRefreshToken(
    KroYnAuthTokenRequest* request, const KroYnClientId* client_id,
    const KroYnClientSecret* client_secret, const KroYnAccessToken* refresh_token,
    const char* scope, KroYnAccessToken* access_token, KroYnIdToken* id_token,
    KroYnAuthTokenServerError* server_error, bool* has_new_refresh_token,
    KroYnAccessToken* new_refresh_token);

// Returns the result code for a refusal by the authorisation server. It contains the server's own
// `code` if there is one, and otherwise the HTTP status. For the statuses 410 and 503 it always
// contains the status.
int32_t kroYnAuthTokenGetNativeError(int32_t http_status, int32_t has_detail, int32_t code);

// Reads what an id token says. The token has the form "header.payload.signature", and its signature
// is not checked. `info` may be null.
int32_t kroYnAuthTokenParseIdToken(const char* id_token, KroYnIdTokenInfo* info);

// Returns 0 if the text can be an access token. Returns KRO_YN_AUTH_ERROR_BAD_ANSWER if it is empty
// or too long for a token's record. Any length but the usual 36 is logged.
int32_t kroYnAuthTokenCheckAccessToken(const char* access_token);

// Returns the size that `count` bytes have in Base64, with the NUL.
constexpr uint32_t kroYnAuthTokenBase64EncodedSize(uint32_t count) {
  return (count + 2) / 3 * 4 + 1;
}
// Writes `count` bytes in Base64, with a NUL, and returns the text's length. Returns 0 if `size` is
// less than kroYnAuthTokenBase64EncodedSize returns.
int32_t kroYnAuthTokenBase64Encode(const void* bytes, uint32_t count, char* text, uint32_t size);
// Writes `count` bytes in the alphabet for URLs, with a NUL, and returns the text's length. Returns
// 0 if `size` is less than kroYnAuthTokenBase64EncodedSize returns.
int32_t kroYnAuthTokenBase64UrlEncode(const void* bytes, uint32_t count, char* text, uint32_t size);
int32_t kroYnAuthTokenBase64UrlDecodedSize(const char* text, uint32_t length);
int32_t kroYnAuthTokenBase64UrlDecode(const char* text, uint32_t length, void* bytes, uint32_t size,
                                      uint32_t* count);

// Reads hexadecimal digits, two for a byte, until the text ends or `size` bytes are written. A
// character that isn't a digit counts as 0. If there is a single digit at the end, it becomes the
// high half of a byte; if it is 0, it is left out.
void hexStrToBin(const char* text, uint8_t* bytes, uint32_t size);
