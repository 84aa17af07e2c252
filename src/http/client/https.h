// The TLS side of HTTPS connections; a part of http.h. ssl/ssl.h says what the values mean.
#pragma once

#include <cstdint>

#include "ssl/ssl.h"

// The same as kroSslLoadCert and its kin on the context's SSL context.
int32_t kroHttpsLoadCert(int32_t context, int32_t count, const KroSslPem* const* roots,
                         const KroSslPem* certificate, const KroSslPem* private_key);
int32_t kroHttpsUnloadCert(int32_t context);
int32_t kroHttpsGetCaList(int32_t context, KroSslCaList* list);
int32_t kroHttpsFreeCaList(int32_t context, KroSslCaList* list);

// Settings, as in http_settings.h. Options are within KRO_SSL_OPTIONS_PUBLIC, private ones within
// KRO_SSL_OPTIONS_INTERNAL; it is the request's that count.
int32_t kroHttpsEnableOption(int32_t id, uint32_t options);
int32_t kroHttpsDisableOption(int32_t id, uint32_t options);
int32_t kroHttpsEnableOptionPrivate(int32_t id, uint32_t options);
int32_t kroHttpsDisableOptionPrivate(int32_t id, uint32_t options);
// Of these it is the connection's that count, and a request takes no callback.
int32_t kroHttpsSetSslCallback(int32_t id, KroSslVerifyCallback callback, void* argument);
int32_t kroHttpsSetSslVersion(int32_t id, int32_t version);

// Of a connection, or of the one that serves a request now: how its last handshake has failed, as
// kroSslGetSslError says it, or kTlsProxyRefused; whether it has a TLS connection.
int32_t kroHttpsGetSslError(int32_t id, int32_t* error, uint32_t* detail);
int32_t kroHttpSslIsCtxCreated(int32_t id, int32_t* created);
