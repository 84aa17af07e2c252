/*
 * Feeds chunked HTTP bodies through a decoder that reads them from a real local connection. A test
 * calls Begin for a new connection and a fresh decoder, lets the peer send encoded bytes, and then
 * calls ReadAll, which gathers the decoded bytes in body_. The decoder keeps its place between
 * calls, so ReadAll can be repeated after kWouldBlock once more bytes have arrived.
 */
#include "http/transport/chunk_decoder.h"

#include "http/transport/transport_fixture.h"

namespace http {
namespace {

// Sizes are hexadecimal: 1a announces the 26 letters, and 00A announces ten bytes that look like a
// last chunk themselves, so a decoder that searched for the end instead of counting would stop
// there. Two trailer lines follow the real last chunk.
constexpr std::string_view kEncoded =
    "4\r\nabcd\r\n"
    "1a;x\r\nabcdefghijklmnopqrstuvwxyz\r\n"
    "00A an extension of any length\r\n\r\n0\r\n\r\n123\r\n"
    "0\r\nTrailer: 1\r\nx\r\n\r\n";
constexpr std::string_view kDecoded = "abcdabcdefghijklmnopqrstuvwxyz\r\n0\r\n\r\n123";

class ChunkDecoderTest : public TransportFixture {
 protected:
  void Begin(const TransportOptions& options = {}) {
    Connect(options);
    decoder_ = {};
    body_.clear();
  }

  // Reads up to the end of the body. Returns 0, or a failure.
  int32_t ReadAll(size_t room_size = 100) {
    std::string room(room_size, 0);
    while (!decoder_.ended()) {
      const int32_t size = decoder_.Read(transport_, room);
      if (size < 0) return size;
      body_.append(room, 0, size);
    }
    return 0;
  }

  ChunkDecoder decoder_;
  std::string body_;
};

TEST_F(ChunkDecoderTest, ReadsABodyInAnyPiecesAndNothingBeyond) {
  for (const size_t room : {1, 3, 4, 16, 100}) {
    Begin();
    PeerSends(std::string(kEncoded) + "N");
    EXPECT_EQ(ReadAll(room), 0);
    EXPECT_EQ(body_, kDecoded);
    char byte;
    EXPECT_EQ(decoder_.Read(transport_, {&byte, 1}), kNotConnected);
    // The byte after the empty line that ends the trailers has to stay in the transport.
    EXPECT_EQ(Receive(100), "N");
  }
}

TEST_F(ChunkDecoderTest, GoesOnAtEveryByte) {
  Begin({.non_blocking = true});
  for (const char& c : kEncoded) {
    ASSERT_EQ(ReadAll(), kWouldBlock);
    PeerSends({&c, 1});
  }
  EXPECT_EQ(ReadAll(), 0);
  EXPECT_EQ(body_, kDecoded);
}

TEST_F(ChunkDecoderTest, NoTruncationPassesForAWholeBody) {
  for (size_t size = 1; size < kEncoded.size(); ++size) {
    Begin();
    PeerSends(kEncoded.substr(0, size));
    PeerCloses();
    EXPECT_EQ(ReadAll(), kBadResponse) << size;
    EXPECT_TRUE(kDecoded.starts_with(body_));
  }
  // The longest cut lacks only the final line feed, so the body is complete there and ReadAll
  // still reports a failure.
  EXPECT_EQ(body_, kDecoded);
}

TEST_F(ChunkDecoderTest, JudgesSizeLines) {
  // 7FFFFFFF is the largest int32_t and passes, while 80000000 is one more. 100000000 would wrap
  // to 0 in 32 bits, and the empty line after it would then pass for the end of the body. Ten
  // digits are accepted and eleven are not, even if the value is 1.
  const std::pair<std::string, int32_t> kLines[] = {
      {"7FFFFFFF\r\n", kWouldBlock},  {"0000000001\r\n", kWouldBlock},
      {"0x10\r\n\r\n", kWouldBlock},  {"00000000001\r\n", kBadResponse},
      {"80000000\r\n", kBadResponse}, {"100000000\r\n\r\n", kBadResponse},
      {"-1\r\n", kBadResponse},       {"1a;name=value\r\n", kBadResponse},
      {"1\rx", kBadResponse},         {"\r\n\r\n", kBadResponse},
      {"zz\r\n\r\n", kBadResponse},   {" 1\r\n\r\n", kBadResponse},
  };
  for (const auto& [line, result] : kLines) {
    Begin({.non_blocking = true});
    PeerSends("2\r\nok\r\n" + line);
    EXPECT_EQ(ReadAll(), result) << line;
    EXPECT_TRUE(body_.starts_with("ok")) << line;
    EXPECT_EQ(ReadAll(), result) << line;
  }
}

}  // namespace
}  // namespace http
