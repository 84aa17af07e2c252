/*
 * Compresses texts with zlib and checks that the decoder restores them, however the input and the
 * output are cut. The decoder pulls its input from a Source callback, which returns a number of
 * bytes, 0 at the end, or a failure. The Decode helpers drive it until it returns 0 or a failure
 * other than kWouldBlock, and return that result together with the text gained so far.
 */
#include "http/transport/gzip_decoder.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include <string>

#include "http/http_error.h"
#include "support/limited_memory.h"

namespace http {
namespace {

// Adding 16 to the window bits makes zlib write a gzip header and trailer. Without it,
// deflateInit2 writes the zlib format.
constexpr int kGzip = 16 + MAX_WBITS;
constexpr int kZlib = MAX_WBITS;

std::string Text() {
  std::string text;
  // The runs differ in length and letter: i = 0 adds nothing, 1 adds seven times b, 2 adds
  // fourteen times c, and 43 adds a single r, as 301 % 300 is 1.
  for (int i = 0; text.size() < 20'000; ++i) text += std::string(i * 7 % 300, 'a' + i % 26);
  return text;
}

std::string Encode(std::string text, int format = kGzip) {
  std::string encoded(text.size() + 100, 0);
  z_stream zlib = {};
  EXPECT_EQ(deflateInit2(&zlib, 9, Z_DEFLATED, format, 8, Z_DEFAULT_STRATEGY), Z_OK);
  zlib.next_in = reinterpret_cast<Bytef*>(text.data());
  zlib.avail_in = text.size();
  zlib.next_out = reinterpret_cast<Bytef*>(encoded.data());
  zlib.avail_out = encoded.size();
  // One call has to finish the stream, so the extra 100 bytes must cover the header and trailer,
  // also for an empty text.
  EXPECT_EQ(deflate(&zlib, Z_FINISH), Z_STREAM_END);
  deflateEnd(&zlib);
  return encoded.substr(0, zlib.total_out);
}

struct Outcome {
  int32_t result = 0;
  std::string text;
};

// Decodes `encoded`. The source would block at every other call, and returns `end` when it has
// nothing left.
Outcome Decode(GzipDecoder& decoder, std::string_view encoded, size_t room_size, int32_t end = 0) {
  bool blocks = false;
  const GzipDecoder::Source source = [&](std::span<char> room) -> int32_t {
    blocks = !blocks;
    if (blocks) return kWouldBlock;
    const size_t size = encoded.copy(room.data(), room.size());
    encoded.remove_prefix(size);
    return size > 0 ? size : end;
  };
  Outcome outcome;
  std::string room(room_size, 0);
  do {
    outcome.result = decoder.Read(room, source);
    if (outcome.result > 0) outcome.text.append(room, 0, outcome.result);
  } while (outcome.result > 0 || outcome.result == kWouldBlock);
  EXPECT_EQ(decoder.ended(), outcome.result == 0);
  // The result must be final: another read repeats it, be it the end or a failure.
  EXPECT_EQ(decoder.Read(room, source), outcome.result);
  return outcome;
}

Outcome Decode(std::string_view encoded, int32_t end = 0) {
  GzipDecoder decoder(std::pmr::new_delete_resource(), 1500);
  return Decode(decoder, encoded, 512, end);
}

TEST(GzipDecoderTest, DecodesBothFormatsInAnyPieces) {
  for (const std::string& text : {Text(), std::string()}) {
    for (const int format : {kGzip, kZlib}) {
      // The pairs are the decoder's input size and the room for each read. They go from single
      // bytes on both sides to a room that takes the whole text at once.
      for (const auto& [input, room] :
           {std::pair(1, 1), {1500, 512}, {7, 20'000}, {1500, 1 << 16}}) {
        GzipDecoder decoder(std::pmr::new_delete_resource(), input);
        const Outcome outcome = Decode(decoder, Encode(text, format), room);
        EXPECT_EQ(outcome.result, 0);
        EXPECT_EQ(outcome.text, text);
      }
    }
  }
}

TEST(GzipDecoderTest, OnlyTheStreamsOwnEndIsAnEndUnlessThereIsNothing) {
  const std::string text = Text();
  std::string encoded = Encode(text);
  EXPECT_EQ(Decode("").result, 0);
  for (size_t size = 1; size < encoded.size(); ++size) {
    const Outcome outcome = Decode(std::string_view(encoded).substr(0, size));
    ASSERT_EQ(outcome.result, kBadResponse) << size;
    ASSERT_TRUE(text.starts_with(outcome.text));
  }

  // Only the last byte of the trailer is missing, so the whole text comes out. The source's own
  // failure must then be passed on, not replaced by kBadResponse.
  const Outcome cut = Decode(std::string_view(encoded).substr(0, encoded.size() - 1), kTimedOut);
  EXPECT_EQ(cut.result, kTimedOut);
  EXPECT_EQ(cut.text, text);

  // A gzip trailer is four bytes of CRC-32 and then four of length, so the fifth byte from the end
  // is the last one of the CRC.
  encoded[encoded.size() - 5] ^= 1;  // in the checksum
  EXPECT_EQ(Decode(encoded).result, kBadResponse);
  EXPECT_EQ(Decode("plain text").result, kBadResponse);
}

TEST(GzipDecoderTest, SaysWhenItNeedsNoInput) {
  // The first half of the stream is all that there is for now.
  std::string encoded = Encode(Text());
  encoded.resize(encoded.size() / 2);
  // This decode ends in kBadResponse, but its text shows how much the half stream can yield.
  const size_t available = Decode(encoded).text.size();
  const GzipDecoder::Source source = [&](std::span<char> room) -> int32_t {
    if (encoded.empty()) return kWouldBlock;
    // The whole input is handed over in one call. Whatever exceeded the room would be lost, so the
    // half stream must fit into the decoder's 1500 bytes.
    return std::exchange(encoded, {}).copy(room.data(), room.size());
  };

  GzipDecoder decoder(std::pmr::new_delete_resource(), 1500);
  size_t read = 0;
  // If HasBufferedBytes turned false too early, the count would fall short of what is available.
  // If it stayed true without output, the loop would not end.
  do {
    char byte;
    read += decoder.Read({&byte, 1}, source) == 1;
  } while (decoder.HasBufferedBytes());
  EXPECT_EQ(read, available);
}

TEST(GzipDecoderTest, MemoryMayEndAtAnyAllocationAndComesBackAtTheEnd) {
  const std::string encoded = Encode(Text());
  int allocations = 0;
  // Each round allows one allocation more, until decoding succeeds. The memory is checked while
  // the decoder still exists, so it must be given back at the end or at the failure, not in the
  // destructor.
  for (;; ++allocations) {
    LimitedMemory memory(allocations);
    GzipDecoder decoder(&memory, 1500);
    const Outcome outcome = Decode(decoder, encoded, 512);
    EXPECT_EQ(memory.in_use(), 0u);
    if (outcome.result == 0) break;
    ASSERT_THAT(outcome.result, testing::AnyOf(kNoMemory, kInternalError));
  }
  EXPECT_GE(allocations, 4) << "zlib's state and window come from there too";
}

}  // namespace
}  // namespace http
