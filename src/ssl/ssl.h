// TLS client connections over sockets that the caller has connected. Results: ssl_error.h.
//
// Each service makes a context of its own: a memory pool, trusted roots, a client identity and
// connections. All calls are safe from any thread and run on the caller's. Each checks its context
// first (for a connection: the one in its id), then its arguments, then the connection's id.
//
// The protocol is TLS 1.0 to 1.2 with RSA key exchange and AES-CBC, and sessions are not resumed.
// OpenSSL speaks it, with memory from the process heap: the pool holds only this library's own
// records and what it hands out.
#pragma once

#include <cstdint>

#include "ssl/ssl_error.h"
#include "system/rtc/rtc.h"

// The library is ready from the start of the process, so the first changes nothing; it returns 1.
// After the second, which returns 0, no context can be made any more (ssl::kNoSuchContext).
int32_t kroSslGlobalInit();
int32_t kroSslGlobalTerm();

// Contexts.

struct KroSslMemoryPoolStats {
  int32_t peakFootprint;
  int32_t peakInUse;  // always 0
  int32_t inUse;
};

// Returns the context's number, 1 to 128.
int32_t kroSslInit(int32_t pool_size);
// Its connections end without a word to their servers, and all that it has handed out is gone.
int32_t kroSslTerm(int32_t context);
int32_t kroSslGetMemoryPoolStats(int32_t context, KroSslMemoryPoolStats* stats);
int32_t kroSslGetTlsKitModuleId(int32_t context, int32_t* id);
// Does nothing, and returns its argument.
int32_t kroSslShowMemoryStat(int32_t ignored);

// Connections.
//
// A call waits as the socket's own calls do: not at all in non-blocking mode, else until the
// socket's time-out for that direction is over (both ssl::kWouldBlock; the call may be repeated) or
// kroNetSocketAbort ends it (net::kAborted). No lock is held meanwhile, so one thread may send
// while another receives, and any may close or delete the connection.

enum KroSslOption : uint32_t {
  KRO_SSL_OPTION_VERIFY_SERVER = 0x01,  // without it, any certificate is accepted
  KRO_SSL_OPTION_HOST_NAME = 0x04,
  KRO_SSL_OPTION_NOT_AFTER = 0x08,
  KRO_SSL_OPTION_NOT_BEFORE = 0x10,
  KRO_SSL_OPTION_TRUSTED_ISSUER = 0x20,
  KRO_SSL_OPTION_OWN_ISSUERS_ONLY = 0x100,  // of the CA list file only group 1 counts
  KRO_SSL_OPTION_ISSUER_SIGNATURE = 0x400,  // no effect on connections
};
constexpr uint32_t KRO_SSL_OPTIONS_PUBLIC = 0x3f;
constexpr uint32_t KRO_SSL_OPTIONS_INTERNAL = 0xd3f;
constexpr uint32_t KRO_SSL_OPTIONS_DEFAULT = 0x425;

// What a verification has found. The last four are the bits of the options that ask for them.
enum KroSslFault : uint32_t {
  KRO_SSL_FAULT_OTHER = 0x02,  // also a signature with MD2, MD4 or MD5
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

// Has the last word on a server: a negative result is that of kroSslConnect, any other accepts it
// whatever the faults. `chain` goes from the server's certificate to the trusted root, if one was
// found; it is empty without KRO_SSL_OPTION_TRUSTED_ISSUER, and gone after the call. Runs inside
// kroSslConnect and must not use that connection.
using KroSslVerifyCallback = int32_t (*)(int32_t context, uint32_t faults,
                                         const KroSslCert* const* chain, int32_t count,
                                         void* argument);

// Returns the connection's id. The name is copied. The socket stays the caller's, who closes the
// connection before the socket.
int32_t kroSslCreateSslConnection(int32_t context, int32_t socket, const char* server_name);
// Closes it too, unless another thread's call is waiting on it: that call goes on to its end.
void kroSslDeleteSslConnection(int32_t connection);

// The handshake: 0 when it is complete. A failed one stays failed until kroSslClose.
int32_t kroSslConnect(int32_t connection);
// Returns how many bytes it has taken: all, unless the socket would block or its time-out is over.
// A part of the rest may be on its way then, even if none was taken, so the next send must begin
// with that rest: any other is ssl::kInvalid.
int32_t kroSslSend(int32_t connection, const void* data, int32_t length);
// Returns how many bytes it has received; 0 when the server has closed the connection. It may take
// more from the socket than it hands out, and so may the handshake: who waits in an epoll set asks
// kroSslHasPending before each wait. A readable socket may still give ssl::kWouldBlock.
int32_t kroSslRecv(int32_t connection, void* buffer, int32_t size);
// 1 if kroSslRecv has something to tell (data, the end, a failure) that has already left the
// socket, so that no event of the socket will announce it; else 0. Never waits.
int32_t kroSslHasPending(int32_t connection);
// Tells the server, without waiting. kroSslConnect then begins a new handshake.
int32_t kroSslClose(int32_t connection);

// Bits within KRO_SSL_OPTIONS_PUBLIC.
int32_t kroSslEnableOption(int32_t connection, uint32_t options);
int32_t kroSslDisableOption(int32_t connection, uint32_t options);
// Bits within KRO_SSL_OPTIONS_INTERNAL. The last two are the same.
int32_t kroSslEnableOptionInternal(int32_t connection, uint32_t options);
int32_t kroSslDisableOptionInternal(int32_t connection, uint32_t options);
int32_t kroSslDisableOptionInternalInsecure(int32_t connection, uint32_t options);
// It is kroSslConnect that refuses what is no KroSslVersion.
int32_t kroSslSetSslVersion(int32_t connection, int32_t version);
int32_t kroSslSetVerifyCallback(int32_t connection, KroSslVerifyCallback callback, void* argument);
// `faults` are those of the last verification. `error` is 0 until one has found any, and
// ssl::kBadCertificate from then on.
int32_t kroSslGetSslError(int32_t connection, int32_t* error, uint32_t* faults);

// Trusted certificates and the client's identity.

struct KroSslPem {
  const char* text;
  int32_t length;
};

// Adds the roots, one certificate in each text, up to the first that fails; then replaces the
// identity's certificate and its key. Each of the three may be null. Only a certificate that is its
// own issuer serves as a root.
int32_t kroSslLoadCert(int32_t context, int32_t count, const KroSslPem* const* roots,
                       const KroSslPem* certificate, const KroSslPem* private_key);
int32_t kroSslUnloadCert(int32_t context);

// The context's roots, then the certificates of the CA list file.
struct KroSslCaList {
  KroSslCert** certs;
  int32_t count;
};
int32_t kroSslGetCaList(int32_t context, KroSslCaList* list);
int32_t kroSslFreeCaList(int32_t context, KroSslCaList* list);

// The certificates of the CA list file as they stand there. Returns their number.
struct KroSslCaCerts {
  KroSslPem* certs;
  int32_t count;
  void* buffer;
};
int32_t kroSslGetCaCerts(int32_t context, KroSslCaCerts* certs);
int32_t kroSslFreeCaCerts(int32_t context, KroSslCaCerts* certs);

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

// Reads the entries of an issuer group that `mask` names (-1: the group's default, or all) into
// `buffer`, appends them to `*list` and returns their number. `needed` becomes the size that this
// takes; without list or buffer nothing else is done.
struct KroSslCaNode {
  const char* text;  // terminated
  KroSslCaNode* next;
  int32_t length;
};
int32_t kroSslLoadRootCACert(int32_t group, int32_t mask, KroSslCaNode** list, void* buffer,
                             int32_t size, int32_t* needed);

// The fields of a certificate.

// Copies at most `*length` bytes and says how many; without a buffer, how many there are. A serial
// whose highest bit is set begins with a zero byte.
int32_t kroSslGetSerialNumber(int32_t context, const KroSslCert* cert, void* buffer,
                              int32_t* length);
int32_t kroSslGetNotBefore(int32_t context, const KroSslCert* cert, KroRtcTick* tick);
int32_t kroSslGetNotAfter(int32_t context, const KroSslCert* cert, KroRtcTick* tick);

// Null on any failure. A name is used and freed with the context that made it.
struct KroSslCertName;
KroSslCertName* kroSslGetSubjectName(int32_t context, const KroSslCert* cert);
KroSslCertName* kroSslGetIssuerName(int32_t context, const KroSslCert* cert);
int32_t kroSslFreeSslCertName(int32_t context, KroSslCertName* name);
int32_t kroSslGetNameEntryCount(int32_t context, const KroSslCertName* name);
// `type` becomes a terminated text such as "commonName", an empty one for unusual types. The value
// is cut to its buffer and not terminated; `value_length` is its whole length.
int32_t kroSslGetNameEntryInfo(int32_t context, const KroSslCertName* name, int32_t index,
                               char* type, int32_t type_size, void* value, int32_t value_size,
                               int32_t* value_length);
