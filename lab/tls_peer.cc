#include "lab/tls_peer.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <csignal>
#include <stdexcept>

#include "ssl/x509.h"

namespace lab {
namespace {

// Takes out what the session has written since its handshake or since the last call.
std::string TakeWritten(SSL* session) {
  std::string bytes(BIO_pending(SSL_get_wbio(session)), '\0');
  BIO_read(SSL_get_wbio(session), bytes.data(), static_cast<int>(bytes.size()));
  return bytes;
}

}  // namespace

TlsEnd::TlsEnd(const Credential& credential)
    : settings_(ssl::OwnNew(SSL_CTX_new(TLS_server_method()))) {
  if (!SSL_CTX_use_cert_and_key(settings_.get(),
                                ssl::CertificateFromPem(credential.certificate).get(),
                                ssl::KeyFromPem(credential.key).get(), nullptr, 1)) {
    throw std::runtime_error("The TLS peer can't use its certificate");
  }
}

bool TlsEnd::Handshake() {
  // OpenSSL writes its part without MSG_NOSIGNAL, so this thread would get a SIGPIPE if the client
  // had gone.
  sigset_t broken_pipe;
  sigemptyset(&broken_pipe);
  sigaddset(&broken_pipe, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &broken_pipe, nullptr);

  session_ = ssl::OwnNew(SSL_new(settings_.get()));
  SSL_set_fd(session_.get(), socket_.get());
  const bool done = SSL_accept(session_.get()) == 1;
  SSL_set0_wbio(session_.get(), BIO_new(BIO_s_mem()));
  return done;
}

std::string TlsEnd::ReceiveRecord() {
  std::string data(SSL3_RT_MAX_PLAIN_LENGTH, '\0');
  size_t size;
  data.resize(SSL_read_ex(session_.get(), data.data(), data.size(), &size) ? size : 0);
  return data;
}

std::string TlsEnd::Receive(size_t size) {
  std::string data(size, '\0');
  size_t done = 0;
  size_t more;
  while (done < size && SSL_read_ex(session_.get(), &data[done], size - done, &more)) done += more;
  data.resize(done);
  return data;
}

bool TlsEnd::heard_goodbye() const {
  return (SSL_get_shutdown(session_.get()) & SSL_RECEIVED_SHUTDOWN) != 0;
}

std::string TlsEnd::Encrypt(std::string_view data) {
  SSL_write(session_.get(), data.data(), static_cast<int>(data.size()));
  return TakeWritten(session_.get());
}

std::string TlsEnd::Goodbye() {
  SSL_shutdown(session_.get());
  return TakeWritten(session_.get());
}

bool TlsEnd::SendRaw(std::string_view bytes) {
  return send(socket_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL) >= 0;
}

TlsPeer::TlsPeer(const Credential& credential)
    : TlsEnd(credential), listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  auto* const any_address = reinterpret_cast<sockaddr*>(&address);
  socklen_t size = sizeof address;
  if (bind(listener_.get(), any_address, size) != 0 || listen(listener_.get(), 16) != 0 ||
      getsockname(listener_.get(), any_address, &size) != 0) {
    throw std::runtime_error("The TLS peer can't listen");
  }
  port_ = ntohs(address.sin_port);
}

void TlsPeer::Accept() {
  Attach(base::Descriptor(accept4(listener_.get(), nullptr, nullptr, SOCK_CLOEXEC)));
}

}  // namespace lab
