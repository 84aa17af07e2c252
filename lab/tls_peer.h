// The server's end of TLS connections, inside the process: for who must say what it does at each
// moment. Everything blocks. Failures to set it up throw std::runtime_error.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "base/descriptor.h"
#include "lab/certificates.h"
#include "ssl/openssl_ptr.h"

namespace lab {

class TlsEnd {
 public:
  explicit TlsEnd(const Credential& credential);

  // Takes a TCP connection in place of the last.
  void Attach(base::Descriptor socket) { socket_ = std::move(socket); }
  bool Handshake();
  // Nothing if the connection ends.
  std::string ReceiveRecord();
  // Fewer bytes if the connection ends.
  std::string Receive(size_t size);
  // Whether what has ended Receive was the client's close_notify.
  bool heard_goodbye() const;

  // The records that would carry `data`, for SendRaw.
  std::string Encrypt(std::string_view data);
  std::string Goodbye();
  // False when the other side has closed the connection.
  bool SendRaw(std::string_view bytes);
  bool Send(std::string_view data) { return SendRaw(Encrypt(data)); }
  void Disconnect() { socket_ = {}; }

 private:
  const ssl::Owned<SSL_CTX> settings_;
  base::Descriptor socket_;
  ssl::Owned<SSL> session_;
};

// With a port of its own on loopback.
class TlsPeer : public TlsEnd {
 public:
  explicit TlsPeer(const Credential& credential);

  uint16_t port() const { return port_; }
  // Attaches the next connection.
  void Accept();

 private:
  const base::Descriptor listener_;
  uint16_t port_;
};

}  // namespace lab
