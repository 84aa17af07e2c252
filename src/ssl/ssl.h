// The SSL library: TLS client connections over sockets that the caller has connected. HTTPS
// requests use it through http/client/http.h.
//
// Each service makes its own context, which has memory, trusted roots, a client certificate and
// connections. Any thread may make any call, and the work is done on that thread. Results are in
// ssl_error.h. A call first checks that its context exists (for a connection, the context that its
// id names), then its arguments, then the connection's id.
//
// The protocol is TLS 1.0 to 1.2 with RSA key exchange and AES-CBC, set in kit.cc. Sessions are not
// resumed. OpenSSL does the work, with memory from the process's heap. A context's own memory holds
// only this library's records, and what callers receive from it.
#pragma once

#include <cstdint>

#include "ssl/ssl_error.h"
#include "system/rtc/rtc.h"

// Does nothing and returns 1: the library is ready from the start of the process.
int32_t kroSslGlobalInit();

// Returns 0. From then on kroSslInit fails with ssl::kNoSuchContext; existing contexts keep
// working.
int32_t kroSslGlobalTerm();

// Contexts.

// How much of a context's memory is in use, in bytes.
struct KroSslMemoryPoolStats {
  int32_t peakFootprint;
  int32_t peakInUse;  // always 0
  int32_t inUse;
};

// Makes a context with `pool_size` bytes of memory, and returns its number, 1 to 128. The context
// itself takes about 16 KB of that, and so does each connection.
int32_t kroSslInit(int32_t pool_size);

// Ends the context. Its connections end too, without telling their servers, and lists and names
// that it has given to callers must not be used any more.
int32_t kroSslTerm(int32_t context);

int32_t kroSslGetMemoryPoolStats(int32_t context, KroSslMemoryPoolStats* stats);

// Reads the number of the context's TLS kit (ssl::Kit), which only serves to tell contexts apart.
int32_t kroSslGetTlsKitModuleId(int32_t context, int32_t* id);

// Does nothing, and returns its argument.
int32_t kroSslShowMemoryStat(int32_t ignored);

// Connections.
//
// A call on a connection waits in the same way as the calls of its socket. In non-blocking mode it
// doesn't wait, but returns ssl::kWouldBlock. Otherwise it waits for the socket, and returns
// ssl::kWouldBlock if the socket's time-out for sending or receiving has passed. kroNetSocketAbort
// ends the wait with net::kAborted. After ssl::kWouldBlock the call may be repeated.
//
// No lock is held while a call waits. One thread may therefore send while another receives, and any
// thread may close or delete the connection.

// What is checked about a server's certificate.
enum KroSslOption : uint32_t {
  KRO_SSL_OPTION_VERIFY_SERVER = 0x01,      // without it nothing is checked, whatever else is set
  KRO_SSL_OPTION_HOST_NAME = 0x04,          // it is for the host that the caller has named
  KRO_SSL_OPTION_NOT_AFTER = 0x08,          // it has not expired
  KRO_SSL_OPTION_NOT_BEFORE = 0x10,         // it is valid already
  KRO_SSL_OPTION_TRUSTED_ISSUER = 0x20,     // it leads to a trusted authority
  KRO_SSL_OPTION_OWN_ISSUERS_ONLY = 0x100,  // that authority is one of the system's own
  KRO_SSL_OPTION_ISSUER_SIGNATURE = 0x400,  // has no effect on connections
};

// The options that kroSslEnableOption takes.
constexpr uint32_t KRO_SSL_OPTIONS_PUBLIC = 0x3f;
// The options that kroSslEnableOptionInternal takes.
constexpr uint32_t KRO_SSL_OPTIONS_INTERNAL = 0xd3f;
// The options of a new connection: the host and the authority are checked, but not the dates.
constexpr uint32_t KRO_SSL_OPTIONS_DEFAULT = 0x425;

// What a check of a server's certificate has found.
enum KroSslFault : uint32_t {
  KRO_SSL_FAULT_OTHER = 0x02,  // for example, a signature with MD2, MD4 or MD5
  KRO_SSL_FAULT_HOST_NAME = KRO_SSL_OPTION_HOST_NAME,
  KRO_SSL_FAULT_EXPIRED = KRO_SSL_OPTION_NOT_AFTER,
  KRO_SSL_FAULT_NOT_YET_VALID = KRO_SSL_OPTION_NOT_BEFORE,
  KRO_SSL_FAULT_UNKNOWN_ISSUER = KRO_SSL_OPTION_TRUSTED_ISSUER,
};

// The highest version that a handshake offers.
enum KroSslVersion : int32_t {
  KRO_SSL_VERSION_ANY = 0,
  KRO_SSL_VERSION_SSL_3_0 = 2,  // no longer spoken: every handshake fails
  KRO_SSL_VERSION_TLS_1_0 = 3,
  KRO_SSL_VERSION_TLS_1_1 = 4,
};

struct KroSslCert {
  const uint8_t* der;
  int32_t length;
};

// A function that makes the final decision about a server. If it returns a negative number,
// kroSslConnect fails with that; otherwise the server is accepted, whatever the faults. It runs
// inside kroSslConnect, and must not use that connection.
//
// `faults` are bits of KroSslFault. `chain` goes from the server's certificate to the trusted root,
// if one was found; it is empty without KRO_SSL_OPTION_TRUSTED_ISSUER. It is only valid during the
// call.
using KroSslVerifyCallback = int32_t (*)(int32_t context, uint32_t faults,
                                         const KroSslCert* const* chain, int32_t count,
                                         void* argument);

// Makes a connection on a connected socket, and returns its id. Nothing is sent yet. `server_name`
// is the host that the certificate must be for; it is copied. The caller closes the connection
// first and then the socket, which stays the caller's.
int32_t kroSslCreateSslConnection(int32_t context, int32_t socket, const char* server_name);

// Closes the connection and deletes it. If another thread is waiting in a call on it, that call
// continues until it is done, and the server isn't told that the connection ends.
void kroSslDeleteSslConnection(int32_t connection);

// Makes the handshake, and returns 0 when it is complete. Once the handshake has failed, each
// further kroSslConnect returns that failure, until kroSslClose.
int32_t kroSslConnect(int32_t connection);

// Sends data, and returns how many bytes it has taken. It takes all of them, unless the socket
// would block or its time-out has passed. In that case, the next call must begin with the rest, or
// with the same data if none was taken, because a part of it may already be on its way. For any
// other data, this returns ssl::kInvalid.
int32_t kroSslSend(int32_t connection, const void* data, int32_t length);

// Receives data, and returns the number of bytes, or 0 if the server has closed the connection.
//
// The library may read more from the socket than it returns here, even during the handshake. A
// caller that waits for the socket in an epoll set must therefore call kroSslHasPending before each
// wait. On the other hand, this may return ssl::kWouldBlock although the socket is readable, if
// only a part of a record has arrived.
int32_t kroSslRecv(int32_t connection, void* buffer, int32_t size);

// Returns 1 if kroSslRecv would return data, the end of the connection or a failure without reading
// from the socket. No event of the socket will announce that. Otherwise returns 0. Never waits.
int32_t kroSslHasPending(int32_t connection);

// Tells the server that the connection ends, without waiting for the socket. kroSslConnect may then
// begin a new handshake.
int32_t kroSslClose(int32_t connection);

// Switches checks of the server on. `options` may have only bits of KRO_SSL_OPTIONS_PUBLIC.
int32_t kroSslEnableOption(int32_t connection, uint32_t options);

// Switches checks of the server off. `options` may have only bits of KRO_SSL_OPTIONS_PUBLIC.
int32_t kroSslDisableOption(int32_t connection, uint32_t options);

// Switches checks of the server on. `options` may have only bits of KRO_SSL_OPTIONS_INTERNAL.
int32_t kroSslEnableOptionInternal(int32_t connection, uint32_t options);

// Switches checks of the server off. `options` may have only bits of KRO_SSL_OPTIONS_INTERNAL.
int32_t kroSslDisableOptionInternal(int32_t connection, uint32_t options);

// Does exactly what kroSslDisableOptionInternal does.
int32_t kroSslDisableOptionInternalInsecure(int32_t connection, uint32_t options);

// Sets the highest TLS version that is offered, a KroSslVersion. Any number is stored; if it isn't
// a version, kroSslConnect fails.
int32_t kroSslSetSslVersion(int32_t connection, int32_t version);

int32_t kroSslSetVerifyCallback(int32_t connection, KroSslVerifyCallback callback, void* argument);

// Reads what the last check of the server has found, as bits of KroSslFault. `error` is
// ssl::kBadCertificate if any check on this connection has found something, and otherwise 0.
int32_t kroSslGetSslError(int32_t connection, int32_t* error, uint32_t* faults);

// Trusted certificates and the client's identity. Nothing in this process calls what follows.

// A certificate or a private key as a PEM text.
struct KroSslPem {
  const char* text;
  int32_t length;
};

// Adds `count` trusted roots to the context, one certificate in each text, and then replaces the
// client's certificate and its private key. Each of the three may be null. A certificate that was
// issued by another one is stored, but never trusted as a root. If a certificate can't be read, the
// call fails there, and the roots before it stay. A private key that can't be read is only noticed
// by the next handshake, which fails.
int32_t kroSslLoadCert(int32_t context, int32_t count, const KroSslPem* const* roots,
                       const KroSslPem* certificate, const KroSslPem* private_key);

// Removes everything that kroSslLoadCert has loaded.
int32_t kroSslUnloadCert(int32_t context);

struct KroSslCaList {
  KroSslCert** certs;
  int32_t count;
};

// Lists all trusted certificates: the context's own roots, and then those of the CA list file.
int32_t kroSslGetCaList(int32_t context, KroSslCaList* list);

// Frees a list of kroSslGetCaList.
int32_t kroSslFreeCaList(int32_t context, KroSslCaList* list);

struct KroSslCaCerts {
  KroSslPem* certs;
  int32_t count;
  void* buffer;
};

// Reads the texts of all certificates in the CA list file, and returns their number.
int32_t kroSslGetCaCerts(int32_t context, KroSslCaCerts* certs);

// Frees the texts of kroSslGetCaCerts.
int32_t kroSslFreeCaCerts(int32_t context, KroSslCaCerts* certs);

// The groups of authorities in the CA list file.
enum KroSslIssuerGroup : int32_t {
  KRO_SSLCERT_ISSUER_ALL,
  KRO_SSLCERT_ISSUER_KRO,  // 1: the system's own
  KRO_SSLCERT_ISSUER_GODADDY,
  KRO_SSLCERT_ISSUER_GEOTRUST,
  KRO_SSLCERT_ISSUER_COMODO,
  KRO_SSLCERT_ISSUER_VERISIGN,
  KRO_SSLCERT_ISSUER_THAWTE,
  KRO_SSLCERT_ISSUER_GLOBALSIGN,
  KRO_SSLCERT_ISSUER_ENTRUST,
  KRO_SSLCERT_ISSUER_DIGICERT,
  KRO_SSLCERT_ISSUER_RSA,
  KRO_SSLCERT_ISSUER_CYBERTRUST,
  KRO_SSLCERT_ISSUER_STARTCOM,
  KRO_SSLCERT_ISSUER_SECOM,
  KRO_SSLCERT_ISSUER_TRUSTWAVE,  // 14
};

struct KroSslCaNode {
  const char* text;  // ends with a NUL
  KroSslCaNode* next;
  int32_t length;
};

// Reads the texts of some certificates in the CA list file into `buffer`, appends a node for each
// to `*list`, and returns their number. `mask` has a bit for each wanted certificate of the group;
// -1 stands for the default ones of the group, or for all if the group is KRO_SSLCERT_ISSUER_ALL.
//
// `needed` is set to the size that the buffer must have. If `list` or `buffer` is null, nothing is
// read.
int32_t kroSslLoadRootCACert(int32_t group, int32_t mask, KroSslCaNode** list, void* buffer,
                             int32_t size, int32_t* needed);

// The fields of a certificate.

// Copies the serial number, at most `*length` bytes, and sets `*length` to their number. If
// `buffer` is null, `*length` is set to the whole length. A serial number whose highest bit is set
// begins with a zero byte.
int32_t kroSslGetSerialNumber(int32_t context, const KroSslCert* cert, void* buffer,
                              int32_t* length);

// Reads the time from which the certificate is valid.
int32_t kroSslGetNotBefore(int32_t context, const KroSslCert* cert, KroRtcTick* tick);

// Reads the time until which the certificate is valid.
int32_t kroSslGetNotAfter(int32_t context, const KroSslCert* cert, KroRtcTick* tick);

// The name of a certificate's owner or issuer: a list of entries such as "commonName". All calls on
// a name take the context that has made it.
struct KroSslCertName;

// Returns the name of the certificate's owner, or null after any failure.
KroSslCertName* kroSslGetSubjectName(int32_t context, const KroSslCert* cert);

// Returns the name of the certificate's issuer, or null after any failure.
KroSslCertName* kroSslGetIssuerName(int32_t context, const KroSslCert* cert);

int32_t kroSslFreeSslCertName(int32_t context, KroSslCertName* name);
int32_t kroSslGetNameEntryCount(int32_t context, const KroSslCertName* name);

// Reads one entry of a name. `type` receives a text such as "commonName", with a NUL, or an empty
// one if the type is unusual. `value` receives the value without a NUL, cut to `value_size`;
// `value_length` is set to its whole length.
int32_t kroSslGetNameEntryInfo(int32_t context, const KroSslCertName* name, int32_t index,
                               char* type, int32_t type_size, void* value, int32_t value_size,
                               int32_t* value_length);
