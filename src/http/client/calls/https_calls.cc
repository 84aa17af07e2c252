// The TLS side of HTTPS connections.

#include "http/client/calls/calls.h"
#include "http/client/http.h"

using namespace http;

namespace {

int32_t EnableOptions(int32_t id, uint32_t options, uint32_t allowed) {
  if ((options & ~allowed) != 0) return kBadArgument;
  return ChangeSettings(id, [&](KroHttpSettings& settings) { settings.tls_options |= options; });
}

int32_t DisableOptions(int32_t id, uint32_t options, uint32_t allowed) {
  if ((options & ~allowed) != 0) return kBadArgument;
  return ChangeSettings(id, [&](KroHttpSettings& settings) { settings.tls_options &= ~options; });
}

// Of a connection, or of the one that serves a request.
int32_t ReadStatus(int32_t id, auto look) {
  const auto look_at = [&](const Connection& connection) {
    look(connection.transport.status());
    return 0;
  };
  if (frame::KindOf(id) == kRequest) {
    return WithRequest(id, [&](Request& request) { return look_at(request.connection()); });
  }
  return WithObject(&Context::connections, id,
                    [&](Context&, const auto& connection) { return look_at(*connection); });
}

}  // namespace

int32_t kroHttpsLoadCert(int32_t context, int32_t count, const KroSslPem* const* roots,
                         const KroSslPem* certificate, const KroSslPem* private_key) {
  return WithContext(context, [&](Context& found) {
    return kroSslLoadCert(found.ssl_context, count, roots, certificate, private_key);
  });
}

int32_t kroHttpsUnloadCert(int32_t context) {
  return WithContext(context, [](Context& found) { return kroSslUnloadCert(found.ssl_context); });
}

int32_t kroHttpsGetCaList(int32_t context, KroSslCaList* list) {
  if (list == nullptr) return kBadArgument;
  return WithContext(context,
                     [&](Context& found) { return kroSslGetCaList(found.ssl_context, list); });
}

int32_t kroHttpsFreeCaList(int32_t context, KroSslCaList* list) {
  if (list == nullptr) return kBadArgument;
  return WithContext(context,
                     [&](Context& found) { return kroSslFreeCaList(found.ssl_context, list); });
}

int32_t kroHttpsEnableOption(int32_t id, uint32_t options) {
  return EnableOptions(id, options, KRO_SSL_OPTIONS_PUBLIC);
}

int32_t kroHttpsDisableOption(int32_t id, uint32_t options) {
  return DisableOptions(id, options, KRO_SSL_OPTIONS_PUBLIC);
}

int32_t kroHttpsEnableOptionPrivate(int32_t id, uint32_t options) {
  return EnableOptions(id, options, KRO_SSL_OPTIONS_INTERNAL);
}

int32_t kroHttpsDisableOptionPrivate(int32_t id, uint32_t options) {
  return DisableOptions(id, options, KRO_SSL_OPTIONS_INTERNAL);
}

int32_t kroHttpsSetSslCallback(int32_t id, KroSslVerifyCallback callback, void* argument) {
  if (frame::KindOf(id) == kRequest) return WithStack([] { return kBadId; });
  return ChangeSettings(id, [&](KroHttpSettings& settings) {
    settings.on_verify = {callback, argument};
  });
}

int32_t kroHttpsSetSslVersion(int32_t id, int32_t version) {
  return ChangeSettings(id, [&](KroHttpSettings& settings) { settings.tls_version = version; });
}

int32_t kroHttpsGetSslError(int32_t id, int32_t* error, uint32_t* detail) {
  if (error == nullptr || detail == nullptr) return kBadArgument;
  return ReadStatus(id, [&](const Transport::Status& status) {
    *error = status.tls_error.error;
    *detail = status.tls_error.detail;
  });
}

int32_t kroHttpSslIsCtxCreated(int32_t id, int32_t* created) {
  if (created == nullptr) return kBadArgument;
  return ReadStatus(id, [&](const Transport::Status& status) { *created = status.tls != 0; });
}
