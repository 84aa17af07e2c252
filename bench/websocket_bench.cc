// One WebSocket connection over TLS on loopback, compared with libwebsockets with the same cipher
// suite. Each message that the server sends has records of its own. The times are those of the
// client's thread.
#include <libwebsockets.h>

#include <thread>

#include "base/base64.h"
#include "lab/tls_peer.h"
#include "net/libnet/library.h"
#include "peer_ratio.h"
#include "ssl/ssl.h"
#include "support/device.h"
#include "system/digest/sha1.h"
#include "yn/websocket/websocket.h"
#include "yn/ynext/memory/heap.h"

namespace {

constexpr size_t kBufferSize = 16384;

// The limits of size follow from the frame header. Lengths from 126 to 65535 take the form with 16
// bits, larger ones that with 64 bits, and Serve handles just one form for each direction. 16380
// bytes and a header of 4 make 16384, the most that a TLS record holds.
struct Work {
  bool sends;
  int count;
  size_t size;  // from 126 to 16380 to receive, above 65535 to send
};

void Check(bool done) {
  if (!done) throw std::runtime_error("The exchange failed");
}

void AcceptUpgrade(lab::TlsPeer& peer) {
  const std::string request = peer.ReceiveRecord();
  // The key is 16 bytes in base64, thus 24 characters, and "-Key: " has six. The protocol wants
  // the SHA-1 digest of key and fixed identifier back in base64, or the client refuses the
  // upgrade. The whole request must arrive in one record.
  const std::string text =
      request.substr(request.find("-Key: ") + 6, 24) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  uint8_t digest[20];
  kroSha1Digest(text.data(), text.size(), digest);
  std::string answer;
  base::WriteAll(answer, [&](base::ByteWriter& out) {
    out.Text("HTTP/1.1 101 OK\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n",
             "Sec-WebSocket-Accept: ");
    base::WriteBase64(out, digest);
    out.Text("\r\n\r\n");
  });
  peer.Send(answer);
}

// A client that sends messages gets one message back, when all of its own have arrived.
void Serve(lab::TlsPeer& peer, const Work& work) {
  peer.Accept();
  Check(peer.Handshake());
  AcceptUpgrade(peer);
  if (work.sends) {
    // A client's frame of this size has 2 bytes of header, 8 of length and 4 of mask, so 14 +
    // 1,048,576 bytes are one message. A shorter result means that the connection ended within it.
    for (int i = 0; i < work.count; ++i) Check(peer.Receive(14 + work.size).size() > work.size);
    // A final text frame with one byte of payload. Frames from a server carry no mask.
    peer.Send("\x81\x01!");
  } else {
    // 126 announces a length of 16 bits, high byte first: 1024 gives 4 and 0, and 16,000 gives
    // 0x3E and 0x80.
    const char header[] = {'\x81', 126, static_cast<char>(work.size >> 8),
                           static_cast<char>(work.size)};
    const std::string frame = std::string(header, sizeof header) + std::string(work.size, 'x');
    for (int i = 0; i < work.count; ++i) peer.Send(frame);
  }
  // Waits for the client to close before the next connection is accepted.
  peer.Receive(1);
}

class Ours {
 public:
  ~Ours() { kroSslTerm(context_); }

  void Run(uint16_t port, const Work& work) {
    // The certificate is self-signed and made out to "server", not to the address, so its
    // verification is off. The flags in Peer do the same for libwebsockets.
    const KroYnWebSocketOpenParam param = {.allocator = *kroYnGlobalHeapGetAllocator(),
                                           .sslCtxId = context_,
                                           .scheme = KRO_YN_WEBSOCKET_SCHEME_WSS,
                                           .host = "127.0.0.1",
                                           .port = port,
                                           .path = "/",
                                           .certVerify = 0,
                                           .recvBufferSize = kBufferSize,
                                           .pingIntervalUsec = 30'000'000};
    KroYnWebSocketHandle handle;
    Check(kroYnWebSocketOpenConnection(&param, &handle) == 0 && kroYnWebSocketConnect(handle) == 0);
    const std::string text(work.size, 'x');
    for (int i = 0; work.sends && i < work.count; ++i) {
      Check(kroYnWebSocketSendTextMessage(handle, text.c_str(), text.size()) > 0);
    }
    // After sending, only the server's single message is awaited. It proves that all the others
    // have arrived.
    for (int left = work.sends ? 1 : work.count; left > 0; --left) {
      char buffer[kBufferSize];
      KroYnWebSocketMessageType type;
      uint32_t length;
      Check(kroYnWebSocketRecvMessage(handle, sizeof buffer, buffer, &type, &length) == 0);
    }
    kroYnWebSocketCloseConnection(handle);
  }

 private:
  // Made once per client object, which Exchange creates outside its measured loop.
  const int32_t context_ = kroSslInit(0x40000);
};

class Peer {
 public:
  Peer() {
    lws_set_log_level(0, nullptr);
    // The second entry stays zero, which marks the end of the array for libwebsockets. The packet
    // size of 2 MiB is above the largest message sent, 1 MiB.
    protocols_[0] = {"bench", OnEvent, 0, kBufferSize, 0, nullptr, 1 << 21};
    lws_context_creation_info info = {};
    info.port = CONTEXT_PORT_NO_LISTEN;
    info.protocols = protocols_;
    info.options = LWS_SERVER_OPTION_DO_SSL_GLOBAL_INIT;
    info.client_ssl_cipher_list = "AES128-SHA";
    info.ssl_client_options_set = SSL_OP_NO_TLSv1_3 | SSL_OP_NO_TICKET;
    info.pt_serv_buf_size = kBufferSize;
    // OnEvent is static and finds its object through this pointer, so the object must stay where
    // it is while the context lives.
    info.user = this;
    context_ = lws_create_context(&info);
  }
  ~Peer() { lws_context_destroy(context_); }

  void Run(uint16_t port, const Work& work) {
    // lws_write puts the frame header into the LWS_PRE bytes in front of the payload, so they must
    // belong to the buffer.
    text_.assign(LWS_PRE + work.size, 'x');
    to_send_ = work.sends ? work.count : 0;
    to_receive_ = work.sends ? 1 : work.count;
    ended_ = false;
    lws_client_connect_info info = {};
    info.context = context_;
    info.address = info.host = "127.0.0.1";
    info.port = port;
    info.path = "/";
    info.ssl_connection =
        LCCSCF_USE_SSL | LCCSCF_ALLOW_SELFSIGNED | LCCSCF_SKIP_SERVER_CERT_HOSTNAME_CHECK;
    // This only starts the connection. The rest happens in OnEvent, called from lws_service until
    // ended_ is set.
    Check(lws_client_connect_via_info(&info) != nullptr);
    while (!ended_) lws_service(context_, 0);
    // A failed or early closed connection also ends the loop, but with messages outstanding.
    Check(to_receive_ == 0);
  }

 private:
  static int OnEvent(lws* socket, lws_callback_reasons reason, void*, void*, size_t) {
    Peer& self = *static_cast<Peer*>(lws_context_user(lws_get_context(socket)));
    switch (reason) {
      case LWS_CALLBACK_CLIENT_WRITEABLE:
        // A writable event can come without a request, so the count is tested before it is
        // lowered.
        if (self.to_send_ == 0) return 0;
        --self.to_send_;
        lws_write(socket, &self.text_[LWS_PRE], self.text_.size() - LWS_PRE, LWS_WRITE_TEXT);
        // Each event sends one message and then asks for the next event as long as something is
        // left. The first request comes from the established event; after the last message none is
        // made.
        [[fallthrough]];
      case LWS_CALLBACK_CLIENT_ESTABLISHED:
        if (self.to_send_ > 0) lws_callback_on_writable(socket);
        return 0;
      case LWS_CALLBACK_CLIENT_RECEIVE:
        // A message can arrive in several parts, and only its final one counts. Returning -1 after
        // the last message closes the connection, which leads to the closed event.
        return lws_is_final_fragment(socket) && --self.to_receive_ == 0 ? -1 : 0;
      case LWS_CALLBACK_CLIENT_CONNECTION_ERROR:
      case LWS_CALLBACK_CLIENT_CLOSED:
        self.ended_ = true;
        // Keeps lws_service from waiting on, so that Run sees the flag.
        lws_cancel_service(self.context_);
        return 0;
      default:
        return 0;
    }
  }

  lws_protocols protocols_[2] = {};
  lws_context* context_;
  std::vector<uint8_t> text_;
  int to_send_ = 0;
  int to_receive_ = 0;
  bool ended_ = false;
};

template <typename Client>
void Exchange(benchmark::State& state, Work work) {
  static const lab::Credential credential = lab::MakeCertificate({.name = "server"});
  lab::TlsPeer peer(credential);
  // Serves one connection per iteration, so the thread ends with the loop and can be joined.
  const std::jthread server([&, connections = state.max_iterations] {
    for (benchmark::IterationCount i = 0; i < connections; ++i) Serve(peer, work);
  });
  Client client;
  for (auto _ : state) client.Run(peer.port(), work);
}

}  // namespace

int main(int argc, char** argv) {
  const TestDevice device;
  kroNetInit();
  kroYnArchInit();
  const std::pair<std::string, Work> works[] = {{"receive 10,000 of 1 KB", {false, 10'000, 1024}},
                                                {"receive 2,000 of 16 KB", {false, 2'000, 16'000}},
                                                {"send 32 of 1 MB", {true, 32, 1 << 20}}};
  for (const auto& [name, work] : works) {
    benchmark::RegisterBenchmark(("ours/" + name).c_str(), Exchange<Ours>, work);
    benchmark::RegisterBenchmark(("libwebsockets/" + name).c_str(), Exchange<Peer>, work);
  }
  return RunAgainstPeers(argc, argv);
}
