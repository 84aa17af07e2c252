// The token client: OAuth 2.0 grants at the authorisation server. request.h has the rules of its
// operations.
#pragma once

#include <cstdint>

#include "yn/auth/request.h"
#include "yn/auth/tokens.h"

// `redirect_uri`, `scope` and every output may be null. An access or refresh token that is longer
// than its record is KRO_YN_AUTH_ERROR_BAD_ANSWER; an id token is cut. After a failure the outputs
// hold what had been read until then. `has_refresh_token` is only ever set to true.
int32_t kroYnAuthTokenGetAuthToken(KroYnAuthTokenRequest* request, const KroYnClientId* client_id,
                                   const KroYnClientSecret* client_secret,
                                   const KroYnAuthorizationCode* code, const char* redirect_uri,
                                   KroYnAccessToken* access_token, KroYnIdToken* id_token,
                                   bool* has_refresh_token, KroYnAccessToken* refresh_token,
                                   KroYnAuthTokenServerError* server_error);
// Clears `id_token` first: this grant's answer need not have one.
int32_t kroYnAuthTokenGetAuthTokenByRefreshToken(
    KroYnAuthTokenRequest* request, const KroYnClientId* client_id,
    const KroYnClientSecret* client_secret, const KroYnAccessToken* refresh_token,
    const char* scope, KroYnAccessToken* access_token, KroYnIdToken* id_token,
    KroYnAuthTokenServerError* server_error, bool* has_new_refresh_token,
    KroYnAccessToken* new_refresh_token);

// The result code of a refusal by the authorisation server. With the statuses 410 and 503 the
// server's own code does not count.
int32_t kroYnAuthTokenGetNativeError(int32_t http_status, int32_t has_detail, int32_t code);

// Reads the payload of "header.payload.signature"; the signature is not checked. `info` may be
// null.
int32_t kroYnAuthTokenParseIdToken(const char* id_token, KroYnIdTokenInfo* info);

// KRO_YN_AUTH_ERROR_BAD_ANSWER for an empty text and one that does not end within a token's record.
// Any length but the usual 36 is logged.
int32_t kroYnAuthTokenCheckAccessToken(const char* access_token);

// The size that `count` bytes have in Base64, with the NUL.
constexpr uint32_t kroYnAuthTokenBase64EncodedSize(uint32_t count) {
  return (count + 2) / 3 * 4 + 1;
}
// The length of the terminated text, or 0 when `size` is less than the above.
int32_t kroYnAuthTokenBase64Encode(const void* bytes, uint32_t count, char* text, uint32_t size);
int32_t kroYnAuthTokenBase64UrlEncode(const void* bytes, uint32_t count, char* text, uint32_t size);
int32_t kroYnAuthTokenBase64UrlDecodedSize(const char* text, uint32_t length);
int32_t kroYnAuthTokenBase64UrlDecode(const char* text, uint32_t length, void* bytes, uint32_t size,
                                      uint32_t* count);

// As many bytes as there is room for. A last digit without a partner is a high half, and is left
// out if it is 0. What is no digit counts as 0.
void hexStrToBin(const char* text, uint8_t* bytes, uint32_t size);
