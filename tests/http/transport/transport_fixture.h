// The fixture of the transport's tests. The peer is a socket of the test itself.
#pragma once

#include <gtest/gtest.h>
#include <poll.h>

#include <string>
#include <thread>

#include "http/http_error.h"
#include "http/transport/transport.h"
#include "net/libnet/library.h"
#include "net/libnet/socket.h"
#include "support/device.h"

namespace http {

class TransportFixture : public DeviceTest {
 protected:
  static constexpr size_t kBufferSize = 16;

  void SetUp() override {
    ASSERT_GE(kroNetInit(), 0);
    listener_ = net::Socket(kroNetSocket("listener", KRO_NET_AF_INET, platform::kStream, 0));
    KroNetSockaddrIn address;
    uint32_t size = sizeof address;
    ASSERT_EQ(kroNetBind(listener_.get(), &address, size), 0);
    // With 0, one connection that nobody accepts keeps all others waiting.
    ASSERT_EQ(kroNetListen(listener_.get(), 0), 0);
    ASSERT_EQ(kroNetGetsockname(listener_.get(), &address, &size), 0);
    port_ = kroNetNtohs(address.port);
  }

  int32_t Dial(Transport& transport) {
    const int32_t result = transport.Resolve("127.1", port_, -1);
    return result < 0 ? result : transport.Connect();
  }

  // Closes the transport and connects it again. `options` apply from then on.
  void Connect(const TransportOptions& options = {}) {
    transport_.Close();
    ASSERT_EQ(transport_.Configure({}), 0);
    ASSERT_EQ(Dial(transport_), 0);
    ASSERT_EQ(transport_.Configure(options), 0);
    peer_ = net::Socket(kroNetAccept(listener_.get(), nullptr, nullptr));
    ASSERT_EQ(net::SetOption(peer_.get(), platform::kTcpLevel, platform::kNoDelay, 1), 0);
  }

  // Lets the peer send bytes, and returns when they have arrived.
  void PeerSends(std::string_view bytes) {
    ASSERT_EQ(kroNetSend(peer_.get(), bytes.data(), bytes.size(), 0), std::ssize(bytes));
    AwaitReadable();
  }
  // Lets the peer close, and returns when the transport's socket has noticed.
  void PeerCloses() {
    peer_.Close();
    AwaitReadable();
  }

  std::string Receive(size_t size) {
    std::string bytes(size, 0);
    const int32_t result = transport_.Receive(bytes);
    return result < 0 ? "error " + std::to_string(result) : bytes.substr(0, result);
  }

  net::Socket listener_;
  uint16_t port_ = 0;
  net::Socket peer_;
  Transport transport_{std::pmr::new_delete_resource(), kBufferSize};

 private:
  void AwaitReadable() {
    pollfd socket = {transport_.status().socket, POLLIN, 0};
    ASSERT_EQ(poll(&socket, 1, 30'000), 1);
  }
};

}  // namespace http
