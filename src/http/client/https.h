// The TLS side of HTTPS connections; a part of http.h. ssl/ssl.h says what the values mean. This
// process calls only the two functions for private options; the others are for other programs.
#pragma once

#include <cstdint>

#include "ssl/ssl.h"

// Calls kroSslLoadCert on the SSL context that belongs to `context`: adds trusted roots, and sets
// the certificate that the client shows to servers.
int32_t kroHttpsLoadCert(int32_t context, int32_t count, const KroSslPem* const* roots,
                         const KroSslPem* certificate, const KroSslPem* private_key);

// Calls kroSslUnloadCert on the SSL context that belongs to `context`.
int32_t kroHttpsUnloadCert(int32_t context);

// Calls kroSslGetCaList on the SSL context that belongs to `context`.
int32_t kroHttpsGetCaList(int32_t context, KroSslCaList* list);

// Calls kroSslFreeCaList on the SSL context that belongs to `context`.
int32_t kroHttpsFreeCaList(int32_t context, KroSslCaList* list);

// Switches on checks of a server's certificate (KroSslOption). `id` names a template, a connection
// or a request, as in http_settings.h; a request uses its own setting. `options` may have only bits
// of KRO_SSL_OPTIONS_PUBLIC.
int32_t kroHttpsEnableOption(int32_t id, uint32_t options);

// Switches off checks of a server's certificate: the opposite of kroHttpsEnableOption.
int32_t kroHttpsDisableOption(int32_t id, uint32_t options);

// Does what kroHttpsEnableOption does, but `options` may have any bits of
// KRO_SSL_OPTIONS_INTERNAL.
int32_t kroHttpsEnableOptionPrivate(int32_t id, uint32_t options);

// Does what kroHttpsDisableOption does, but `options` may have any bits of
// KRO_SSL_OPTIONS_INTERNAL.
int32_t kroHttpsDisableOptionPrivate(int32_t id, uint32_t options);

// Sets the function that makes the final decision about a server's certificate. A request may call
// it once for each of the host's addresses. `id` names a template or a connection. A request has no
// callback of its own: for its id, the call returns kBadId.
int32_t kroHttpsSetSslCallback(int32_t id, KroSslVerifyCallback callback, void* argument);

// Sets the highest TLS version that is offered to a server, a KroSslVersion. A request uses its
// connection's setting, not its own.
int32_t kroHttpsSetSslVersion(int32_t id, int32_t version);

// Reads the reason why the last TLS handshake of a connection has failed, as kroSslGetSslError
// does, or kTlsProxyRefused. If `id` names a request, the connection is the one that serves it now.
int32_t kroHttpsGetSslError(int32_t id, int32_t* error, uint32_t* detail);

// Sets `created` to 1 if a connection's socket uses TLS at the moment, and otherwise to 0. If `id`
// names a request, the connection is the one that serves it now.
int32_t kroHttpSslIsCtxCreated(int32_t id, int32_t* created);
