// The fixture of the SSL library's tests: a context on a device with its CA list file, and
// certificates. The server is the openssl command.
#pragma once

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "lab/ca_list.h"
#include "lab/certificates.h"
#include "net/libnet/library.h"
#include "net/libnet/socket.h"
#include "ssl/ssl.h"
#include "support/child_process.h"
#include "support/device.h"

using base::ErrorCode;

// Makes an authority, with the key of a listed one, because making an RSA key takes long.
inline lab::Credential MakeAuthority(const std::string& name, lab::CertificateOrder order = {}) {
  order.name = name;
  order.is_authority = true;
  if (order.key.empty()) order.key = lab::ListedAuthority(order.issuer ? 3 : 2).key;
  return lab::MakeCertificate(order);
}

// Makes a certificate for a server or a client, with the key of a listed authority.
inline lab::Credential MakeLeaf(const lab::Credential* issuer, lab::CertificateOrder order = {}) {
  if (order.name.empty()) order.name = "localhost";
  order.issuer = issuer;
  order.key = lab::ListedAuthority(4).key;
  return lab::MakeCertificate(order);
}

inline KroSslPem PemOf(const std::string& text) {
  return {text.data(), static_cast<int32_t>(text.size())};
}

// Runs a shell command in the device's folder.
class Command : public ChildProcess {
 public:
  explicit Command(const std::string& command)
      : ChildProcess("/bin/sh", [line = "cd $RYX_DEVICE && exec " + command] {
          execl("/bin/sh", "sh", "-c", line.c_str(), nullptr);
        }) {}
};

inline std::string OutputOf(const std::string& line) {
  Command command(line);
  EXPECT_EQ(command.Wait(), 0) << command.output();
  return command.output();
}

// The openssl command as a server with server.pem and server.key. It serves one connection, and
// sends each line back reversed.
class OpensslServer : public Command {
 public:
  explicit OpensslServer(const std::string& options = "")
      : Command(
            "openssl s_server -accept 127.0.0.1:0 -naccept 1 -rev -cert server.pem -key "
            "server.key -cipher ALL:@SECLEVEL=0 " +
            options) {
    const std::string announcement = "ACCEPT 127.0.0.1:";
    EXPECT_TRUE(WaitFor(announcement)) << output();
    port = std::stoi(output().substr(output().find(announcement) + announcement.size()));
  }
  uint16_t port;
};

// A connection of the library, and its socket.
struct Client {
  Client(int32_t context, uint16_t port, const std::string& name = "localhost")
      : socket(kroNetSocket("test", platform::kInternet, platform::kStream, 0)) {
    const KroNetSockaddr address = {.port = htons(port), .address = htonl(INADDR_LOOPBACK)};
    EXPECT_EQ(kroNetConnect(socket.get(), &address, sizeof address), 0);
    id = kroSslCreateSslConnection(context, socket.get(), name.c_str());
    EXPECT_GT(id, 0);
  }
  ~Client() { kroSslDeleteSslConnection(id); }

  int32_t Send(std::string_view text) const {
    return kroSslSend(id, text.data(), static_cast<int32_t>(text.size()));
  }
  // Receives once. Returns the bytes, or the code of a failure as a text.
  std::string Receive(int32_t size = 100) const {
    std::string text(size, '\0');
    const int32_t result = kroSslRecv(id, text.data(), size);
    if (result < 0) return (testing::Message() << std::hex << result).GetString();
    return text.substr(0, result);
  }
  std::pair<int32_t, uint32_t> Error() const {
    std::pair<int32_t, uint32_t> error = {1, 1};
    EXPECT_EQ(kroSslGetSslError(id, &error.first, &error.second), 0);
    return error;
  }

  net::Socket socket;
  int32_t id;
};

class SslTest : public DeviceTest {
 protected:
  SslTest() { EXPECT_EQ(kroNetInit(), 0); }
  ~SslTest() override { kroSslTerm(context_); }

  int32_t Trust(const lab::Credential& authority) const {
    const KroSslPem pem = PemOf(authority.certificate);
    const KroSslPem* const roots[] = {&pem};
    return kroSslLoadCert(context_, 1, roots, nullptr, nullptr);
  }
  void Write(const std::string& stem, const lab::Credential& credential) const {
    lab::WriteCredential(credential, device_.folder() / stem);
  }
  int32_t PoolInUse() const {
    KroSslMemoryPoolStats stats = {};
    EXPECT_EQ(kroSslGetMemoryPoolStats(context_, &stats), 0);
    return stats.inUse;
  }
  // Changes a character in the middle of an entry of the CA list file.
  void DamageCaList(int32_t offset) const {
    std::fstream file(ca_list_);
    const int old = file.seekg(offset + 100).get();
    file.seekp(offset + 100).put(old == 'A' ? 'B' : 'A');
  }

  const std::filesystem::path ca_list_ = lab::InstallCaList(device_.folder());
  const int32_t context_ = kroSslInit(131072);
  // An authority of the CA list file, which is trusted without being loaded.
  const lab::Credential listed_authority_ = lab::ListedAuthority(0);
  const lab::Credential good_server_ = MakeLeaf(&listed_authority_);
};
