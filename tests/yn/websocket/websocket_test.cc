// Tests of the WebSocket client against servers that send exactly chosen bytes.
#include "yn/websocket/websocket.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <openssl/evp.h>
#include <openssl/sha.h>

#include <optional>
#include <random>
#include <set>

#include "base/bytes.h"
#include "base/hex.h"
#include "lab/tls_peer.h"
#include "net/libnet/library.h"
#include "net/libnet/pool.h"
#include "net/libnet/socket.h"
#include "platform/clock.h"
#include "ssl/ssl.h"
#include "support/bytes.h"
#include "support/code.h"
#include "support/device.h"
#include "support/eventually.h"
#include "support/inbox.h"
#include "support/scripted_server.h"
#include "yn/websocket/message_stream.h"
#include "yn/ynext/test_allocator.h"

namespace {

using namespace std::chrono_literals;
using testing::AnyOf;
using testing::ElementsAre;

// Runs the WebSocket client's C API against a scripted server and compares frames, messages and
// result codes with exact expectations. A test hands a script to Serve or Connect; the server runs
// it with a Wire around the connection, while the test body calls the API on handle_. The two
// sides keep in step through inboxes: the script puts what it has read into heard_, and some tests
// release the script's next step through an inbox of their own. Tests of time-outs and pings first
// wait until a call is blocked and then move the clock forward. The message parser is also tested
// alone, without a connection.
std::string Bytes(std::string_view hex) { return std::string(base::AsText(FromHex(hex))); }
std::string Hex(std::string_view bytes) { return base::ToHex(base::AsBytes(bytes)); }

// Returns a frame as a server sends it, without a mask. `first` is its first byte.
std::string Frame(uint8_t first, const std::string& payload) {
  const size_t size = payload.size();
  std::string frame(1, static_cast<char>(first));
  frame += static_cast<char>(size < 126 ? size : size < 65536 ? 126 : 127);
  // The shift starts at -8 for a short size, so no further byte is written. A size of 300 starts
  // at 8 and gives 01 2c after the 126; sizes from 65536 up give eight bytes.
  for (int shift = size < 126 ? -8 : size < 65536 ? 8 : 56; shift >= 0; shift -= 8) {
    frame += static_cast<char>(size >> shift);
  }
  return frame + payload;
}

std::string KeyOf(const std::string& request) {
  constexpr std::string_view kName = "Sec-WebSocket-Key: ";
  const size_t at = request.find(kName);
  // A key is 16 bytes in base64, which makes 24 characters. Without the header the result is
  // empty, and Proved then hashes the fixed text alone.
  return at == request.npos ? "" : request.substr(at + kName.size(), 24);
}

// Returns `answer`, in which the proof for `request` takes the place of "$".
std::string Proved(std::string answer, const std::string& request) {
  const std::string text = KeyOf(request) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  // Twenty bytes of digest become 28 characters of base64, and EVP_EncodeBlock adds a terminating
  // zero, which the conversion to a string in the last line needs.
  uint8_t digest[SHA_DIGEST_LENGTH], proof[29];
  SHA1(base::AsBytes(text).data(), text.size(), digest);
  EVP_EncodeBlock(proof, digest, sizeof digest);
  const size_t at = answer.find('$');
  // An answer without "$" passes unchanged, which serves the cases that leave out the proof.
  return at == answer.npos ? answer : answer.replace(at, 1, reinterpret_cast<char*>(proof));
}

// The answer is kept in separate lines so that a test can drop, change or reorder one of them.
// kAcceptance is built from the others during initialization and must stay below them.
const std::string kStatus = "HTTP/1.1 101 Switching Protocols\r\n";
const std::string kUpgrade = "Upgrade: websocket\r\n";
const std::string kConnection = "Connection: Upgrade\r\n";
const std::string kProof = "Sec-WebSocket-Accept: $\r\n";
const std::string kAcceptance = kStatus + kUpgrade + kConnection + kProof + "\r\n";

// The server's end of a connection, with or without TLS.
class Wire {
 public:
  Wire(Peer& peer, const std::optional<lab::Credential>& credential) : peer_(peer) {
    if (!credential) return;
    tls_.emplace(*credential);
    // The TLS end gets a duplicate descriptor of the same socket, so closing one of the two leaves
    // the other open.
    tls_->Attach(base::Descriptor(dup(peer.socket())));
    tls_->Handshake();
  }

  std::string Read(size_t size) { return tls_ ? tls_->Receive(size) : peer_.Read(size); }
  std::string ReadRequest() { return tls_ ? tls_->ReceiveRecord() : peer_.ReadHeader(); }
  // Encoding is separate from sending so that a test can cut an encrypted record into pieces and
  // send them with SendRaw.
  std::string Encoded(std::string_view bytes) {
    return tls_ ? tls_->Encrypt(bytes) : std::string(bytes);
  }
  void SendRaw(std::string_view bytes) { peer_.Send(bytes); }
  void Send(std::string_view bytes) { SendRaw(Encoded(bytes)); }
  // Has to come first on a connection, since it reads the request whose key the proof depends on.
  void Accept() { Send(Proved(kAcceptance, ReadRequest())); }
  // Reads from the peer even with TLS, so what still arrives is dropped without being decrypted.
  void AwaitEnd() { peer_.ReadToEnd(); }

  // Reads a frame and returns it as "HEADER payload": the header in hexadecimal up to its mask, and
  // the payload unmasked.
  std::string ReadFrame() {
    std::string header = Read(2);
    // An empty result means that the connection has ended; the loops that read frames stop on it.
    if (header.size() < 2) return "";
    size_t size = header[1] & 0x7f;
    if (size >= 126) {
      // The exchange hands over the 126 or 127 and sets size to zero, so that the loop below
      // builds the real size from nothing: 00 7e gives 126. Taking each byte as uint8_t keeps
      // values from 0x80 up from turning negative.
      header += Read(std::exchange(size, 0) == 126 ? 2 : 8);
      for (const uint8_t byte : header.substr(2)) size = size << 8 | byte;
    }
    // Four bytes of mask are read whether or not the header announces them. The announcement shows
    // in the returned header, where a masked payload of five bytes has 85 and not 05.
    const std::string mask = Read(4);
    masks.push_back(mask);
    std::string payload = Read(size);
    for (size_t i = 0; i < payload.size(); ++i) payload[i] ^= mask[i % 4];
    return Hex(header) + " " + payload;
  }

  // Holds one mask for each frame read, so that a test can count how many differ.
  std::vector<std::string> masks;

 private:
  Peer& peer_;
  // Empty on a plain connection; the methods above choose their path by this alone.
  std::optional<lab::TlsEnd> tls_;
};

// Holds one client handle and one server at a time. Changes to param_ count only from the next
// Open, so a test makes them before Serve or Connect, or reopens the handle itself.
class WebSocketTest : public DeviceTest {
 protected:
  WebSocketTest() { EXPECT_EQ(kroNetInit(), 0); }
  ~WebSocketTest() override { Close(); }

  void UseTls() {
    credential_ = lab::MakeCertificate({.name = "server"});
    param_.scheme = KRO_YN_WEBSOCKET_SCHEME_WSS;
    param_.sslCtxId = kroSslInit(0x40000);
    param_.certVerify = 0;
  }

  // Replaces the server and opens a handle for its port, but doesn't connect yet, so a test can
  // still add headers or set limits. The script gets a new Wire for each connection.
  void Serve(std::function<void(Wire&)> script) {
    Close();
    server_.emplace([this, script](Peer& peer) {
      Wire wire(peer, credential_);
      script(wire);
    });
    param_.port = server_->port();
    Open();
  }
  // Connects to a server that accepts the handshake and then runs `script`.
  void Connect(std::function<void(Wire&)> script) {
    Serve([script](Wire& wire) {
      wire.Accept();
      script(wire);
    });
    ASSERT_EQ(kroYnWebSocketConnect(handle_), 0);
  }
  void Open() { ASSERT_EQ(kroYnWebSocketOpenConnection(&param_, &handle_), 0); }
  // The handle goes first, because scripts that read to the end of the connection finish only when
  // the client has closed it. The result is ignored, since the handle may be zero or closed
  // already.
  void Close() {
    kroYnWebSocketCloseConnection(handle_);
    server_.reset();
  }
  // Occupies the script until the client's end closes.
  void KeepFrames(Wire& wire) {
    for (std::string frame; !(frame = wire.ReadFrame()).empty();) heard_.Put(frame);
  }

  // Receives a message and returns it as "TYPE payload", or returns the failure.
  std::string Receive(uint32_t room = 20000) {
    // The filling of '?' shows below whether the client wrote behind the payload: a text message
    // gets a terminating zero if there is room, and other messages leave that byte alone.
    std::vector<char> buffer(room, '?');
    KroYnWebSocketMessageType type;
    uint32_t length;
    const int32_t result = kroYnWebSocketRecvMessage(handle_, room, buffer.data(), &type, &length);
    // Failures come back as eight hexadecimal digits without a space, so they can't be confused
    // with a message.
    if (result != 0) return (std::ostringstream() << std::hex << result).str();
    if (length < room) {
      EXPECT_EQ(buffer[length], type == KRO_YN_WEBSOCKET_MESSAGE_TEXT ? '\0' : '?');
    }
    return std::to_string(type) + " " + std::string(buffer.data(), length);
  }
  int32_t Send(const std::string& text) {
    return kroYnWebSocketSendTextMessage(handle_, text.c_str(), text.size());
  }
  uint32_t Add(const std::string& name, const std::string& value) {
    return kroYnWebSocketAddHttpRequestHeader(handle_, name.c_str(), name.size(), value.c_str(),
                                              value.size());
  }
  // Waits until a call waits in the epoll set of that name.
  static bool AwaitWaiter(std::string_view set) {
    return Eventually([set] {
      KroNetSockInfo records[16];
      // A set of that name counts only while its marks are nonzero; its mere existence isn't
      // enough.
      return std::any_of(records, records + kroNetGetSockInfo(-1, records, 16, 0),
                         [set](const auto& info) { return info.name == set && info.marks != 0; });
    });
  }

  // Declared before param_, whose initializer refers to it. Tests read its count of blocks and
  // limit how many allocations succeed.
  TestAllocator memory_;
  KroYnWebSocketOpenParam param_ = {
      .allocator = memory_, .host = "127.0.0.1", .path = "/p", .recvBufferSize = 16384};
  KroYnWebSocketHandle handle_ = 0;
  std::optional<lab::Credential> credential_;
  Inbox<std::string> heard_;
  // Declared last and so destroyed first, before the inbox and the credential that its scripts
  // use.
  std::optional<ScriptedServer> server_;
};

class OverTcpAndTls : public WebSocketTest, public testing::WithParamInterface<bool> {
 protected:
  // The base class has initialized the network library by the time UseTls runs.
  OverTcpAndTls() {
    if (GetParam()) UseTls();
  }
};
INSTANTIATE_TEST_SUITE_P(WebSocket, OverTcpAndTls, testing::Bool());

std::string Letters(size_t size) {
  std::string text = RandomBytes(size);
  // Keeps four bits of each byte, which gives the letters a to p, so the text never contains "$",
  // a line break or a zero. One test calls this twice with the same size and expects equal texts,
  // so it relies on RandomBytes repeating itself.
  for (char& c : text) c = static_cast<char>('a' + (c & 15));
  return text;
}

// Returns the messages that a stream with a buffer of 64 bytes finds in `bytes`, if they arrive in
// pieces of `piece` bytes.
std::string Messages(std::string_view bytes, size_t piece) {
  KroYnWebSocket::MessageStream stream(64, std::pmr::new_delete_resource());
  std::ostringstream out;
  for (;;) {
    KroYnWebSocket::MessageStream::Message message;
    // Asks for messages until the stream has none left before feeding it again, because one piece
    // can complete several.
    const int32_t result = stream.Take(1000, &message);
    if (result < 0) return out.str() + (std::ostringstream() << std::hex << result).str();
    if (result > 0) {
      out << static_cast<int>(message.opcode) << ":" << base::AsText(message.payload) << " ";
      continue;
    }
    if (bytes.empty()) return out.str();
    const auto room = stream.Room();
    // A stream that wants more bytes but has no room for them could never go on; this text matches
    // no expectation and keeps the loop from running forever.
    if (room.empty()) return "no room";
    const size_t size = std::min({piece, room.size(), bytes.size()});
    memcpy(room.data(), bytes.data(), size);
    stream.Added(size);
    bytes.remove_prefix(size);
  }
}

TEST(MessageStream, GivesTheSameMessagesHoweverTheBytesAreSplit) {
  // With the header of two bytes this fills the buffer of 64 exactly, and one letter more is
  // refused. Split into 40 and 22 letters it takes 66 bytes on the wire and must still fit, so
  // bytes of a header have to leave the buffer.
  const std::string full = Letters(62);
  // The huge sizes check the arithmetic: 0x100000001 would look like 1 if cut to 32 bits, and the
  // largest 64-bit number would wrap if a header's size were added. The forbidden frames are an
  // unknown opcode, a close message without its final bit, a ping in the long form, a continuation
  // without a beginning, and a new message inside an unfinished one. A good message ahead of a bad
  // frame is still delivered.
  const std::pair<std::string, std::string> cases[] = {
      // Examples of RFC 6455, section 5.7.
      {Bytes("81 05 48656c6c6f"), "1:Hello "},
      {Bytes("81 85 37fa213d 7f9f4d5158"), "1:Hello "},
      {Bytes("01 03 48656c  80 02 6c6f"), "1:Hello "},
      {Bytes("01 03 48656c  89 05 48656c6c6f  80 02 6c6f"), "9:Hello 1:Hello "},
      {Bytes("8a 85 37fa213d 7f9f4d5158"), "10:Hello "},
      // Masked and empty fragments; long forms of short sizes; reserved bits.
      {Bytes("02 00  00 85 37fa213d 7f9f4d5158  00 01 21  80 00  81 00"), "2:Hello! 1: "},
      {Bytes("81 7e 0001 61  82 7f 0000000000000001 62  f1 01 63"), "1:a 2:b 1:c "},
      // Messages that fill the buffer to its last byte, one after the other, and some that are too
      // long.
      {Frame(0x81, "a") + Frame(0x81, full) + Frame(0x81, full),
       "1:a 1:" + full + " 1:" + full + " "},
      {Frame(0x01, full.substr(0, 40)) + Frame(0x80, full.substr(40)), "1:" + full + " "},
      {Frame(0x81, full + "x"), "80559f04"},
      {Frame(0x01, full) + Frame(0x80, "x"), "80559f04"},
      {Frame(0x01, full) + Bytes("80 7e 0000"), "80559f04"},
      {Bytes("81 7f 0000000100000001 61"), "80559f04"},
      {Bytes("81 7f ffffffffffffffff 61"), "80559f04"},
      // Frames that the protocol forbids.
      {Bytes("81 01 61  83 00"), "1:a 80559f09"},
      {Bytes("8b 00"), "80559f09"},
      {Bytes("08 00"), "80559f09"},
      {Bytes("89 7e 007e"), "80559f09"},
      {Bytes("80 01 61"), "80559f09"},
      {Bytes("01 01 61  81 01 62"), "80559f09"},
  };
  for (const auto& [bytes, expected] : cases) {
    // Pieces of one byte cut each header at every place; pieces of 64 can fill the whole buffer.
    for (size_t piece = 1; piece <= 64; ++piece) {
      ASSERT_EQ(Messages(bytes, piece), expected) << Hex(bytes) << " by " << piece;
    }
  }
}

TEST_F(WebSocketTest, WritesItsRequestWithANewKeyEachTime) {
  const auto keep_request = [&](Wire& wire) { heard_.Put(wire.ReadRequest()); };
  // The script ends without an answer, so the first attempt fails, and the same handle refuses a
  // second one with another code.
  Serve(keep_request);
  EXPECT_EQ(Code(kroYnWebSocketConnect(handle_)), 0x80559f08);
  EXPECT_EQ(Code(kroYnWebSocketConnect(handle_)), 0x80559f05);
  const std::string plain = heard_.Next(1).at(0);
  const std::string start =
      "GET /p HTTP/1.1\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nHOST: 127.0.0.1\r\n";
  // The key is random, so it is taken from the request itself; all the rest, including the order
  // of the lines, must match exactly.
  EXPECT_EQ(plain,
            start + "Sec-WebSocket-Key: " + KeyOf(plain) + "\r\nSec-WebSocket-Version: 13\r\n\r\n");

  param_.origin = "http://o";
  param_.protocol = "chat";
  Serve(keep_request);
  EXPECT_EQ(Add("Gone", "0"), 0);
  const char* const names[] = {"X-YN-ACTIVE", "X-YN"};
  const char* const values[] = {"1", "2"};
  // Replaces the list, so "Gone" must be missing from the request.
  EXPECT_EQ(kroYnWebSocketSetHttpRequestHeader(handle_, 2, names, values), 0);
  // The name is cut to its given length of 3, while the value ends at its zero although 100 is
  // given.
  EXPECT_EQ(kroYnWebSocketAddHttpRequestHeader(handle_, "Cutter", 3, "3", 100), 0);
  // The whole name has to match: X-YN-ACTIVE begins with the same four letters and must stay.
  EXPECT_EQ(kroYnWebSocketRemoveHttpRequestHeader(handle_, "X-YN", 4), 0);
  EXPECT_EQ(Code(kroYnWebSocketRemoveHttpRequestHeader(handle_, "X-YN", 4)), 0x80559f0d);
  // A line break in a value would start a header of its own, so it is refused.
  EXPECT_EQ(Add("Token", "a\r\nSmuggled: b"), 0x80559f03);
  kroYnWebSocketConnect(handle_);
  const std::string full = heard_.Next(1).at(0);
  EXPECT_EQ(full, start + "Origin: http://o\r\nSec-WebSocket-Key: " + KeyOf(full) +
                      "\r\nSec-WebSocket-Protocol: chat\r\nSec-WebSocket-Version: 13\r\n"
                      "X-YN-ACTIVE: 1\r\nCut: 3\r\n\r\n");
  EXPECT_NE(KeyOf(full), KeyOf(plain));
}

TEST_F(WebSocketTest, LimitsItsRequest) {
  Serve([&](Wire& wire) { heard_.Put(wire.ReadRequest()); });
  std::vector<const char*> texts(33, "a");
  const auto set = [&](uint32_t count) {
    return Code(kroYnWebSocketSetHttpRequestHeader(handle_, count, texts.data(), texts.data()));
  };
  // The list takes 32 headers at once and refuses 33.
  EXPECT_EQ(set(33), 0x80559f0c);
  EXPECT_EQ(set(32), 0);
  EXPECT_EQ(Add("a", "b"), 0x80559f0c);
  texts[5] = "";
  EXPECT_EQ(set(6), 0x80559f03);
  // The refused call hasn't left the former 32 headers in place: 31 more fit before the next is
  // refused.
  for (int i = 0; i < 31; ++i) EXPECT_EQ(Add("a", "b"), 0);
  EXPECT_EQ(Add("a", "b"), 0x80559f0c);
  EXPECT_EQ(kroYnWebSocketClearHttpRequestHeader(handle_), 0);
  // The header itself is accepted; the request that it makes too long fails only in Connect.
  EXPECT_EQ(Add("a", Letters(2000)), 0);
  EXPECT_EQ(Code(kroYnWebSocketConnect(handle_)), 0x80559f04);
  // Closing ends the server's read, which gives an empty string because no request was sent.
  kroYnWebSocketCloseConnection(handle_);
  EXPECT_THAT(heard_.Next(1), ElementsAre(""));
}

TEST_F(WebSocketTest, JudgesTheWholeAnswerAlsoWhenItComesByteByByte) {
  param_.protocol = "chat";
  const std::string chat = "Sec-WebSocket-Protocol: chat\r\n";
  // Order, letter case and extra values in the Connection header don't matter, but "upgraded"
  // doesn't count as "upgrade". A status other than 101 has its own code, and so does a missing
  // header for the proof or the protocol, as opposed to one with a wrong value. Of the long
  // headers, 4700 letters still fit and 5000 don't.
  const std::pair<std::string, uint32_t> cases[] = {
      {kStatus + kUpgrade + kConnection + chat + kProof, 0},
      {kStatus + kProof + "UPGRADE: WebSocket \r\nConnection: keep-alive, upgrade\r\n" + chat, 0},
      {kStatus + kUpgrade + "Connection: keep-alive\r\n" + kConnection + chat + kProof, 0},
      {"HTTP/1.1 200 OK\r\n" + kUpgrade + kConnection + chat + kProof, 0x80559f07},
      {"HTTP/1.1 101 " + Letters(250) + "\r\n" + kUpgrade + kConnection + chat + kProof,
       0x80559f08},
      {kStatus + "Upgrade: webs\r\n" + kConnection + chat + kProof, 0x80559f08},
      {kStatus + "Upgrade:\r\n" + kConnection + chat + kProof, 0x80559f08},
      {kStatus + kUpgrade + "Connection: upgraded\r\n" + chat + kProof, 0x80559f08},
      {kStatus + kUpgrade + kConnection + "Sec-WebSocket-Protocol: cha\r\n" + kProof, 0x80559f08},
      {kStatus + kUpgrade + kConnection + chat + "Sec-WebSocket-Accept: x$\r\n", 0x80559f08},
      {kStatus + kUpgrade + kConnection + chat, 0x80432025},
      {kStatus + kUpgrade + kConnection + kProof, 0x80432025},
      {kStatus + kUpgrade + kConnection + chat + kProof + "X: " + Letters(4700) + "\r\n", 0},
      {kStatus + kUpgrade + kConnection + chat + kProof + "X: " + Letters(5000) + "\r\n",
       0x80559f08},
  };
  // Looks like a further header line, which exposes a parser that reads on past the empty line at
  // the end of the header.
  const std::string first_message = "\r\nBehind: 1\r\n";
  for (const auto& [header, expected] : cases) {
    for (const size_t piece : {1, 5000}) {
      SCOPED_TRACE(header.substr(0, 200));
      // Copies what it needs, since the script can still run when this round of the loop is over;
      // it ends with the next Serve.
      Serve([=, header = header](Wire& wire) {
        const std::string bytes =
            Proved(header, wire.ReadRequest()) + "\r\n" + Frame(0x81, first_message);
        for (size_t at = 0; at < bytes.size(); at += piece) {
          wire.Send(bytes.substr(at, piece));
          // The pauses give the client a chance to read an incomplete answer.
          if (at % 50 == 0) std::this_thread::sleep_for(200us);
        }
        wire.AwaitEnd();
      });
      ASSERT_EQ(Code(kroYnWebSocketConnect(handle_)), expected);
      const char* value;
      uint32_t length;
      // After a success the header is looked for and not found; after a failure the handle isn't
      // connected, which has another code.
      EXPECT_EQ(Code(kroYnWebSocketGetHttpResponseHeader(handle_, "Behind", &value, &length)),
                expected == 0 ? 0x80432025 : 0x80559f05);
      EXPECT_EQ(Receive(), expected == 0 ? "1 " + first_message : "80559f05");
    }
  }
}

TEST_F(WebSocketTest, FailsWhenWhatCameWithTheAnswerDoesNotFit) {
  param_.recvBufferSize = 16;
  Serve([](Wire& wire) {
    // The frame takes 2 + 15 = 17 bytes, one more than the buffer, and travels in the same send as
    // the answer, so Connect itself has to report it.
    wire.Send(Proved(kAcceptance, wire.ReadRequest()) + Frame(0x81, Letters(15)));
  });
  EXPECT_EQ(Code(kroYnWebSocketConnect(handle_)), 0x80559f04);
}

TEST_P(OverTcpAndTls, ReceivesWhatHasComeWithoutFurtherTraffic) {
  // Its header takes four bytes, so the frame has 16384 and fills the receive buffer exactly.
  const std::string large = Letters(16380);
  Inbox<int> go_on;
  Connect([&](Wire& wire) {
    wire.Send(Frame(0x81, large));
    go_on.Next(1);
    const std::string two = wire.Encoded(Frame(0x81, "one") + Frame(0x82, "two"));
    // Three bytes are less than the header of a TLS record, and without TLS they end inside the
    // first payload.
    wire.SendRaw(two.substr(0, 3));
    AwaitWaiter("KroYnWsReceive");
    wire.SendRaw(two.substr(3));
    // Nothing more is sent until both messages have been received, so the second must come from
    // bytes that the client already holds.
    go_on.Next(1);
    // A ping and an unrequested pong stand between two fragments. The ping is answered, the pong
    // is passed over, and neither disturbs "Hello".
    wire.Send(Bytes("01 03 48656c  89 05 48656c6c6f  8a 00  80 02 6c6f") + Frame(0x81, large));
    heard_.Put(wire.ReadFrame());
  });
  EXPECT_EQ(Receive(), "1 " + large);
  go_on.Put(0);
  EXPECT_EQ(Receive(3), "1 one");
  // A buffer that is too small doesn't cost the message: the next call with enough room still gets
  // it.
  EXPECT_EQ(Receive(2), "80559f04");
  EXPECT_EQ(Receive(), "2 two");
  go_on.Put(0);
  EXPECT_EQ(Receive(), "1 Hello");
  EXPECT_THAT(heard_.Next(1), ElementsAre("8a85 Hello"));
  EXPECT_EQ(Receive(), "1 " + large);
  EXPECT_EQ(Receive(), "80559f0a");
  // The script refers to locals of this test, so the server has to go before they do.
  Close();
}

TEST_F(WebSocketTest, SendsEachSizeInItsFormWithAMaskOfItsOwn) {
  Connect([&](Wire& wire) {
    KeepFrames(wire);
    heard_.Put(std::to_string(std::set(wire.masks.begin(), wire.masks.end()).size()));
  });
  const std::pair<size_t, std::string> cases[] = {{0, "8180"},
                                                  {125, "81fd"},
                                                  {126, "81fe007e"},
                                                  {65535, "81feffff"},
                                                  {65536, "81ff0000000000010000"}};
  for (const auto& [size, header] : cases) {
    // The result counts the bytes on the wire: for 126 letters a header of 4, a mask of 4 and the
    // payload make 134.
    EXPECT_EQ(Send(Letters(size)), header.size() / 2 + 4 + size);
    EXPECT_TRUE(heard_.Next(1).at(0) == header + " " + Letters(size)) << size;
  }
  // A data message of 126 bytes is refused and never reaches the server.
  EXPECT_EQ(Code(kroYnWebSocketSendDataMessage(handle_, Letters(126).data(), 126)), 0x80559f03);
  EXPECT_GT(kroYnWebSocketSendDataMessage(handle_, "a\0b", 3), 0);
  // A text ends at its first zero, whatever length is given, while the data message above keeps
  // all three bytes.
  EXPECT_GT(kroYnWebSocketSendTextMessage(handle_, "a\0b", 3), 0);
  kroYnWebSocketCloseConnection(handle_);
  // Five sizes, one data message and one text make seven frames, each with a different mask.
  EXPECT_THAT(heard_.Next(3), ElementsAre(std::string("8283 a\0b", 8), "8181 a", "7"));
}

TEST_P(OverTcpAndTls, KeepsALargeFrameWholeForAServerThatFallsBehindAndPings) {
  const std::string large = Letters(5 << 20);
  Connect([&](Wire& wire) {
    // The server reads nothing until the sender is stuck in the middle of its frame; only then
    // comes the ping.
    AwaitWaiter("KroYnWsSend");
    wire.Send(Frame(0x89, "now"));
    for (int i = 0; i < 2; ++i) heard_.Put(wire.ReadFrame());
    wire.Send(Frame(0x81, "done"));
    wire.AwaitEnd();
  });
  std::jthread receiver([&] { EXPECT_EQ(Receive(), "1 done"); });
  // The frame has a header of 10 bytes and a mask of 4. The pong is due while this call is
  // blocked, but must wait until the frame is complete.
  EXPECT_EQ(Send(large), large.size() + 14);
  EXPECT_TRUE(heard_.Next(1).at(0) == "81ff0000000000500000 " + large);
  EXPECT_THAT(heard_.Next(1), ElementsAre("8a83 now"));
}

TEST_F(WebSocketTest, SendsNothingBehindAFrameThatATimeOutHasCut) {
  Inbox<int> go_on;
  Connect([&](Wire& wire) {
    heard_.Put(wire.Read(1));
    go_on.Next(1);
    wire.AwaitEnd();
  });
  // These are 600 seconds in microseconds, the ten minutes that pass below.
  ASSERT_EQ(kroYnWebSocketSetTimeout(handle_, 0, 0, 0, 600'000'000), 0);
  std::atomic<uint32_t> result = 0;
  // Far more than the sockets buffer while the server doesn't read, so the call blocks partway
  // through the frame.
  std::jthread sender([&] { result = Send(std::string(32 << 20, 'a')); });
  heard_.Next(1);  // a time-out before the first byte wouldn't break the frame
  ASSERT_TRUE(AwaitWaiter("KroYnWsSend"));
  ASSERT_TRUE(PassTimeUntil(10min, [&] { return result != 0; }));
  EXPECT_EQ(result, 0x80559f0b);
  // The server reads again, so it is the broken frame and not a full connection that makes the
  // next calls fail.
  go_on.Put(0);
  EXPECT_EQ(Code(Send("a")), 0x80559f0b);
  // No close message can follow half a frame. The call reports that, yet the handle counts as shut
  // down afterwards.
  EXPECT_EQ(Code(kroYnWebSocketShutdown(handle_)), 0x80559f0b);
  EXPECT_EQ(Code(Send("a")), 0x80559f05);
  Close();
}

TEST_F(WebSocketTest, PingsOnceInEachIntervalWhateverItReceives) {
  param_.pingIntervalUsec = 600'000'000;
  Connect([&](Wire& wire) {
    // Pings get no pong here; the echo alone keeps the client from giving up.
    for (std::string frame; !(frame = wire.ReadFrame()).empty();) {
      if (frame == "8184 echo") wire.Send(Frame(0x81, "echo"));
      heard_.Put(frame);
    }
  });
  Inbox<std::string> received;
  std::jthread receiver([&] {
    while (Receive() == "1 echo") received.Put("echo");
  });
  for (int round = 0; round < 3; ++round) {
    ASSERT_TRUE(AwaitTimedWait(9min));
    platform::PassTime(8min);
    Send("echo");
    received.Next(1);
    EXPECT_THAT(heard_.Next(1), ElementsAre("8184 echo"));
    // Eight of the ten minutes are over, so two remain. If the echo restarted the interval, the
    // wait would be ten minutes again.
    ASSERT_TRUE(AwaitTimedWait(1min, 2min));
    platform::PassTime(2min);
    EXPECT_THAT(heard_.Next(1), ElementsAre("8981 a"));
  }
  // Ends the receiver's loop, without which the jthread's destructor would wait forever.
  kroYnWebSocketAbort(handle_);
}

TEST_F(WebSocketTest, GivesUpAPeerThatIsSilentFromOnePingToTheNext) {
  param_.pingIntervalUsec = 600'000'000;
  Connect([&](Wire& wire) { KeepFrames(wire); });
  std::string end;
  std::thread receiver([&] { end = Receive(); });
  // Not an ASSERT, because leaving the test with an unjoined std::thread would terminate the
  // program.
  EXPECT_TRUE(AwaitTimedWait(9min, 10min));
  platform::PassTime(10min);
  EXPECT_THAT(heard_.Next(1), ElementsAre("8981 a"));
  EXPECT_TRUE(AwaitTimedWait(9min, 10min));
  // The first interval ended with a ping. Nothing has come since, so the end of the second one
  // ends the connection.
  platform::PassTime(10min);
  receiver.join();
  EXPECT_EQ(end, "80559f0a");
}

TEST_F(WebSocketTest, AReceiveThatWaitsDuringTheShutdownGetsTheServersCloseMessage) {
  Connect([&](Wire& wire) {
    heard_.Put(wire.ReadFrame());
    // 03e8 is the status 1000 in network order, followed by the reason.
    wire.Send(Frame(0x88, Bytes("03e8") + "bye"));
    KeepFrames(wire);
  });
  std::string message;
  std::thread receiver([&] { message = Receive(); });
  EXPECT_TRUE(AwaitWaiter("KroYnWsReceive"));
  EXPECT_EQ(kroYnWebSocketShutdown(handle_), 0);
  receiver.join();
  // A repeated shutdown succeeds as well and sends a second close message.
  EXPECT_EQ(kroYnWebSocketShutdown(handle_), 0);
  EXPECT_THAT(heard_.Next(2), ElementsAre("8880 ", "8880 "));
  ASSERT_EQ(message, "3 " + Bytes("03e8") + "bye");

  // Five bytes hold a status and a reason, two only a status, and one is too short even for that,
  // which gives status 0. The payload starts at index 2, behind the type and the space.
  for (const auto& [length, expected] :
       {std::pair{5, "1000 bye"}, {2, "1000 none"}, {1, "0 none"}}) {
    uint16_t status;
    const char* reason;
    uint32_t size;
    ASSERT_EQ(kroYnWebSocketParseCloseMessage(&message[2], length, &status, &reason, &size), 0);
    EXPECT_EQ(std::to_string(status) + " " + (reason ? std::string(reason, size) : "none"),
              expected);
  }
}

TEST_F(WebSocketTest, OnlyAFailedLookupMayBeRepeatedAndAnAbortStays) {
  param_.host = "localhost";
  Serve([](Wire& wire) {
    wire.Accept();
    wire.Send(Frame(0x81, "a") + Frame(0x81, "b"));
    wire.AwaitEnd();
  });
  kroYnWebSocketCloseConnection(handle_);
  // This is the id that the first pool will get. No pool exists yet, so the lookup fails before
  // any connection is made, and the same handle may try again once the pool is there.
  param_.netMemId = net::kFirstPoolId;
  Open();
  EXPECT_EQ(Code(Send("a")), 0x80559f05);
  EXPECT_EQ(kroYnWebSocketConnect(handle_), net::kBadId);
  ASSERT_EQ(kroNetPoolCreate("pool", 0x4000, 0), param_.netMemId);
  ASSERT_EQ(kroYnWebSocketConnect(handle_), 0);
  EXPECT_EQ(Receive(), "1 a");
  EXPECT_EQ(kroYnWebSocketAbort(handle_), 0);
  // The second message was sent with the first, but after an abort it isn't delivered.
  EXPECT_EQ(Receive(), "80559f06");
  EXPECT_EQ(Code(Send("a")), 0x80559f06);
  EXPECT_EQ(kroYnWebSocketCloseConnection(handle_), 0);
  EXPECT_EQ(Receive(), "80559f03");

  Open();
  EXPECT_EQ(kroYnWebSocketAbort(handle_), 0);
  EXPECT_EQ(Code(kroYnWebSocketConnect(handle_)), 0x80559f06);
  // Neither the failed lookup nor the aborted handle has reached the server.
  EXPECT_EQ(server_->connections(), 1);
  EXPECT_EQ(kroNetPoolDestroy(param_.netMemId), 0);
}

// One server in three is silent from the start, one from the request on, and one after its
// acceptance.
TEST_P(OverTcpAndTls, AnAbortOrACloseAtAnyMomentEndsTheCallAndLeavesNothing) {
  param_.host = "localhost";
  param_.netMemId = kroNetPoolCreate("pool", 0x4000, 0);
  server_.emplace([this](Peer& peer) {
    if (peer.number() % 3 != 0) {
      Wire wire(peer, credential_);
      if (peer.number() % 3 == 2) wire.Accept();
    }
    peer.ReadToEnd();
  });
  param_.port = server_->port();
  // Taken before the first round, as the count to which each round must return.
  const int32_t sockets = kroNetGetSockInfo(-1, nullptr, 0, 0);
  // The default seed gives the same delays in each run.
  std::minstd_rand random;
  for (int round = 0; round < (GetParam() ? 60 : 300); ++round) {
    Open();
    std::thread user([&] {
      const uint32_t result = kroYnWebSocketConnect(handle_);
      if (result == 0) {
        // The call may be cut at any stage, or start only after the handle is closed, so several
        // codes are right.
        EXPECT_THAT(Receive(), AnyOf("80410104", "80559f06", "80559f03"));
      } else {
        EXPECT_THAT(result, AnyOf(0x80410104, 0x80559f06, 0x80559f03));
      }
    });
    std::this_thread::sleep_for(1us * (random() % (GetParam() ? 10000 : 1000)));
    (round % 2 == 0 ? kroYnWebSocketAbort : kroYnWebSocketCloseConnection)(handle_);
    user.join();
    // An abort leaves the handle open, so it still has to be closed; after a close this second
    // call changes nothing that is checked.
    kroYnWebSocketCloseConnection(handle_);
    ASSERT_EQ(memory_.blocks, 0);
    ASSERT_EQ(kroNetGetSockInfo(-1, nullptr, 0, 0), sockets);
  }
  EXPECT_EQ(kroNetPoolDestroy(param_.netMemId), 0);
}

TEST_F(WebSocketTest, AnswersALackOfMemoryAtEachAllocation) {
  // Each round allows one allocation more, so each of them fails once. The loop ends with the
  // first round in which nothing fails.
  for (int allowed = 0;; ++allowed) {
    memory_.left = allowed;
    uint32_t result = kroYnWebSocketOpenConnection(&param_, &handle_);
    // Forty letters are more than common string types store without an allocation.
    if (result == 0) result = Add(Letters(40), Letters(40));
    Close();
    EXPECT_EQ(memory_.blocks, 0);
    if (result == 0) break;
    ASSERT_EQ(result, 0x80559f04);
  }
}

}  // namespace
