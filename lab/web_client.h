// Sets up what a service needs before its first HTTP request, for tests and benchmarks. There must
// be a device (tests/support/device.h).
#pragma once

#include <string>

#include "http/client/http.h"
#include "lab/certificates.h"
#include "net/libnet/library.h"
#include "net/libnet/pool.h"

namespace lab {

struct WebClient {
  explicit WebClient(int32_t pool_size = 1 << 20) {
    kroNetInit();
    net_pool = kroNetPoolCreate("web", 16 << 10, 0);
    ssl = kroSslInit(pool_size);
    http = kroHttpInit(net_pool, ssl, pool_size);
    settings = kroHttpCreateTemplate(http, "lab", KRO_HTTP_VERSION_1_1, 0);
  }
  ~WebClient() {
    kroHttpTerm(http);
    kroSslTerm(ssl);
    kroNetPoolDestroy(net_pool);
  }
  WebClient(const WebClient&) = delete;
  WebClient& operator=(const WebClient&) = delete;

  // Makes the client trust the certificates that this authority has issued.
  int32_t Trust(const Credential& authority) const {
    const KroSslPem root = Pem(authority.certificate);
    const KroSslPem* const roots[] = {&root};
    return kroHttpsLoadCert(http, 1, roots, nullptr, nullptr);
  }

  // Gives the client a certificate of its own to show to servers.
  int32_t Identify(const Credential& identity) const {
    const KroSslPem certificate = Pem(identity.certificate);
    const KroSslPem key = Pem(identity.key);
    return kroHttpsLoadCert(http, 0, nullptr, &certificate, &key);
  }

  // Makes a connection that stays open between requests, and returns its id.
  int32_t Connection(const std::string& url) const {
    return kroHttpCreateConnectionWithURL(settings, url.c_str(), 1);
  }

  int32_t net_pool;
  int32_t ssl;
  int32_t http;
  int32_t settings;  // a template

 private:
  static KroSslPem Pem(const std::string& text) {
    return {text.data(), static_cast<int32_t>(text.size())};
  }
};

}  // namespace lab
