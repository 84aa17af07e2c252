// The server's end of a TLS connection, inside the test's process. The test decides what the server
// does at each moment. All calls wait until they are done. The constructors throw
// std::runtime_error if they fail.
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

  // Takes a TCP connection, in place of the previous one.
  void Attach(base::Descriptor socket) { socket_ = std::move(socket); }
  bool Handshake();
  // Returns the contents of the next record, or an empty string if the connection ends.
  std::string ReceiveRecord();
  // Returns `size` bytes, or fewer if the connection ends.
  std::string Receive(size_t size);
  // Returns whether the client has ended the connection as TLS requires, with a close_notify.
  bool heard_goodbye() const;

  // Returns the records that carry `data`, without sending them. SendRaw sends them, or a part.
  std::string Encrypt(std::string_view data);
  // Returns the record that ends the connection as TLS requires, without sending it.
  std::string Goodbye();
  // Sends bytes as they are. Returns false if the other side has closed the connection.
  bool SendRaw(std::string_view bytes);
  // Sends `data` in TLS records. Returns false if the other side has closed the connection.
  bool Send(std::string_view data) { return SendRaw(Encrypt(data)); }
  void Disconnect() { socket_ = {}; }

 private:
  const ssl::Owned<SSL_CTX> settings_;
  base::Descriptor socket_;
  ssl::Owned<SSL> session_;
};

// A TlsEnd that listens for its connections, on a port of the loopback interface.
class TlsPeer : public TlsEnd {
 public:
  explicit TlsPeer(const Credential& credential);

  uint16_t port() const { return port_; }
  // Waits for the next connection and takes it, in place of the previous one.
  void Accept();

 private:
  const base::Descriptor listener_;
  uint16_t port_;
};

}  // namespace lab
