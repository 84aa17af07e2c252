// The public calls of https.h: the TLS side of HTTPS connections.

#include "http/client/calls/calls.h"
#include "http/client/http.h"

using namespace http;

namespace {

int32_t ChangeOptions(int32_t id, uint32_t allowed, uint32_t to_set, uint32_t to_clear) {
  if (((to_set | to_clear) & ~allowed) != 0) return kBadArgument;
  return WithSettings(id, When::kIdle, [=](KroHttpSettings& settings) {
    settings.tls_options = (settings.tls_options | to_set) & ~to_clear;
  });
}

// Reads the status of a connection, or of the connection that serves a request now.
int32_t ReadStatus(int32_t id, Transport::Status& status) {
  if (frame::KindOf(id) == kRequest) {
    const RequestCall call(id);
    if (!call) return call.error();
    status = call->transport().status();
  } else {
    const ObjectCall call(&Context::connections, id);
    if (!call) return call.error();
    status = call->transport.status();
  }
  return 0;
}

}  // namespace

int32_t kroHttpsLoadCert(int32_t context, int32_t count, const KroSslPem* const* roots,
                         const KroSslPem* certificate, const KroSslPem* private_key) {
  const ContextCall call(context);
  if (!call) return call.error();
  return kroSslLoadCert(call->ssl_context, count, roots, certificate, private_key);
}

int32_t kroHttpsUnloadCert(int32_t context) {
  const ContextCall call(context);
  return call ? kroSslUnloadCert(call->ssl_context) : call.error();
}

int32_t kroHttpsGetCaList(int32_t context, KroSslCaList* list) {
  if (list == nullptr) return kBadArgument;
  const ContextCall call(context);
  return call ? kroSslGetCaList(call->ssl_context, list) : call.error();
}

int32_t kroHttpsFreeCaList(int32_t context, KroSslCaList* list) {
  if (list == nullptr) return kBadArgument;
  const ContextCall call(context);
  return call ? kroSslFreeCaList(call->ssl_context, list) : call.error();
}

int32_t kroHttpsEnableOption(int32_t id, uint32_t options) {
  return ChangeOptions(id, KRO_SSL_OPTIONS_PUBLIC, options, 0);
}

int32_t kroHttpsDisableOption(int32_t id, uint32_t options) {
  return ChangeOptions(id, KRO_SSL_OPTIONS_PUBLIC, 0, options);
}

int32_t kroHttpsEnableOptionPrivate(int32_t id, uint32_t options) {
  return ChangeOptions(id, KRO_SSL_OPTIONS_INTERNAL, options, 0);
}

int32_t kroHttpsDisableOptionPrivate(int32_t id, uint32_t options) {
  return ChangeOptions(id, KRO_SSL_OPTIONS_INTERNAL, 0, options);
}

int32_t kroHttpsSetSslCallback(int32_t id, KroSslVerifyCallback callback, void* argument) {
  // No request has a callback of its own.
  if (frame::KindOf(id) == kRequest) return HasStackForCall() ? kBadId : kStackTooSmall;
  return WithSettings(id, When::kIdle, [&](KroHttpSettings& settings) {
    settings.on_verify = {callback, argument};
  });
}

int32_t kroHttpsSetSslVersion(int32_t id, int32_t version) {
  return WithSettings(id, When::kIdle,
                      [&](KroHttpSettings& settings) { settings.tls_version = version; });
}

int32_t kroHttpsGetSslError(int32_t id, int32_t* error, uint32_t* detail) {
  if (error == nullptr || detail == nullptr) return kBadArgument;
  Transport::Status status;
  const int32_t result = ReadStatus(id, status);
  if (result < 0) return result;
  *error = status.tls_error.error;
  *detail = status.tls_error.detail;
  return 0;
}

int32_t kroHttpSslIsCtxCreated(int32_t id, int32_t* created) {
  if (created == nullptr) return kBadArgument;
  Transport::Status status;
  const int32_t result = ReadStatus(id, status);
  if (result == 0) *created = status.tls != 0;
  return result;
}
