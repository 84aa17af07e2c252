// TLS on a scripted server's connection.
#pragma once

#include <openssl/ssl.h>
#include <signal.h>

#include <memory>
#include <string>

#include "http/scripted_server.h"

// Sends what `answer(request)` returns for each request, which has to come in one record. The
// server's certificate and key are STEM.pem and STEM.key.
void ServeTls(Peer& peer, const std::string& stem, auto answer) {
  signal(SIGPIPE, SIG_IGN);
  const std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context(SSL_CTX_new(TLS_server_method()),
                                                                  SSL_CTX_free);
  SSL_CTX_use_certificate_file(context.get(), (stem + ".pem").c_str(), SSL_FILETYPE_PEM);
  SSL_CTX_use_PrivateKey_file(context.get(), (stem + ".key").c_str(), SSL_FILETYPE_PEM);
  const std::unique_ptr<SSL, decltype(&SSL_free)> tls(SSL_new(context.get()), SSL_free);
  SSL_set_fd(tls.get(), peer.socket());
  if (SSL_accept(tls.get()) != 1) return;
  char request[8000];
  for (int size; (size = SSL_read(tls.get(), request, sizeof request)) > 0;) {
    const std::string response = answer(std::string(request, size));
    SSL_write(tls.get(), response.data(), response.size());
  }
}
