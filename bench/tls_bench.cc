// TLS handshakes and a download on loopback, compared with plain OpenSSL that has the same CA list
// in a loaded store. The times are those of the client's thread.
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <filesystem>
#include <thread>

#include "lab/ca_list.h"
#include "lab/tls_peer.h"
#include "net/libnet/library.h"
#include "net/libnet/socket.h"
#include "peer_ratio.h"
#include "ssl/ssl.h"
#include "support/device.h"

namespace {

// The server sends pieces of 256 KiB, and 64 MiB is exactly 256 of them, so the client leaves no
// bytes unread.
constexpr int kDownloadSize = 64 << 20;

// main sets this and the OpenSSL settings before a benchmark runs. All connections then share
// them.
int32_t context;
SSL_CTX* plain_settings;

void Check(bool done) {
  if (!done) throw std::runtime_error("The exchange failed");
}

// Exchange needs the same shape from both clients: a constructor that connects and completes the
// handshake, Receive, and a destructor that ends the connection.
class Ours {
 public:
  explicit Ours(uint16_t port)
      : socket_(kroNetSocket("bench", platform::kInternet, platform::kStream, 0)),
        id_(kroSslCreateSslConnection(context, socket_.get(), "localhost")) {
    const KroNetSockaddr address = {.port = htons(port), .address = htonl(INADDR_LOOPBACK)};
    Check(kroNetConnect(socket_.get(), &address, sizeof address) == 0 && kroSslConnect(id_) == 0);
  }
  // The body of a destructor runs before the members are destroyed, so the TLS connection goes
  // while its socket is still there.
  ~Ours() { kroSslDeleteSslConnection(id_); }
  int Receive(char* buffer, int size) { return kroSslRecv(id_, buffer, size); }

 private:
  // Must stay declared before id_, whose initializer uses the socket.
  const net::Socket socket_;
  const int32_t id_;
};

class Plain {
 public:
  explicit Plain(uint16_t port)
      : socket_(socket(AF_INET, SOCK_STREAM, 0)), session_(SSL_new(plain_settings)) {
    const sockaddr_in address = {AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
    // SSL_VERIFY_PEER checks only the chain. SSL_set1_host adds the comparison of the name, and
    // the extension call only tells the server which name is wanted.
    Check(
        connect(socket_.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
        SSL_set_fd(session_.get(), socket_.get()) && SSL_set1_host(session_.get(), "localhost") &&
        SSL_set_tlsext_host_name(session_.get(), "localhost") && SSL_connect(session_.get()) == 1);
  }
  ~Plain() { SSL_shutdown(session_.get()); }
  int Receive(char* buffer, int size) { return SSL_read(session_.get(), buffer, size); }

 private:
  const base::Descriptor socket_;
  const ssl::Owned<SSL> session_;
};

// Returns a certificate from the authority that a search of the list reaches last.
const lab::Credential& ServerCredential() {
  // Both certificates are made once, on the first call, and the authority must exist before it can
  // sign.
  static const lab::Credential authority = lab::ListedAuthority(48);
  static const lab::Credential server =
      lab::MakeCertificate({.name = "localhost", .issuer = &authority});
  return server;
}

template <typename Client>
void Exchange(benchmark::State& state) {
  const int size = static_cast<int>(state.range(0));
  lab::TlsPeer peer(ServerCredential());
  // The thread accepts exactly as many connections as there are iterations. With more, the join at
  // the end of this function would wait forever; with fewer, a client would get no handshake.
  const std::jthread server([&, connections = state.max_iterations] {
    const std::string piece(1 << 18, 'x');
    for (benchmark::IterationCount i = 0; i < connections; ++i) {
      peer.Accept();
      peer.Handshake();
      // With an argument of zero neither this loop nor the client's runs, which leaves the
      // handshake and the teardown.
      for (int sent = 0; sent < size; sent += piece.size()) peer.Send(piece);
      // Holds the connection until the client ends it, and only then accepts the next.
      peer.Receive(1);
    }
  });
  std::vector<char> buffer(1 << 16);
  for (auto _ : state) {
    Client client(peer.port());
    for (int left = size; left > 0;) {
      const int received = client.Receive(buffer.data(), static_cast<int>(buffer.size()));
      // Zero or a negative count would never bring the loop to its end.
      Check(received > 0);
      left -= received;
    }
  }
}

BENCHMARK(Exchange<Ours>)->Name("ours/TLS handshake")->Arg(0);
BENCHMARK(Exchange<Plain>)->Name("OpenSSL/TLS handshake")->Arg(0);
BENCHMARK(Exchange<Ours>)->Name("ours/64 MiB over TLS")->Arg(kDownloadSize);
BENCHMARK(Exchange<Plain>)->Name("OpenSSL/64 MiB over TLS")->Arg(kDownloadSize);

}  // namespace

int main(int argc, char** argv) {
  const TestDevice device;
  const std::filesystem::path ca_list = lab::InstallCaList(device.folder());
  kroNetInit();
  context = kroSslInit(131072);

  plain_settings = SSL_CTX_new(TLS_client_method());
  SSL_CTX_set_verify(plain_settings, SSL_VERIFY_PEER, nullptr);
  SSL_CTX_set_options(plain_settings, SSL_OP_NO_TICKET);
  // The cap at TLS 1.2 makes the cipher list decisive, since it doesn't cover the suites of TLS
  // 1.3.
  Check(SSL_CTX_set_max_proto_version(plain_settings, TLS1_2_VERSION) &&
        SSL_CTX_set_cipher_list(plain_settings, "AES128-SHA") &&
        SSL_CTX_load_verify_file(plain_settings, ca_list.c_str()));
  return RunAgainstPeers(argc, argv);
}
