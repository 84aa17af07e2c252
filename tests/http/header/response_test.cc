/*
 * Follows a response header from received bytes to its meaning. ResponseBlock collects pieces up
 * to the first empty line, the status line and field functions search the block's text, and
 * ReadResponseFields draws from them the length, the codings and whether the connection ends.
 * Input to the parsers is often held by Exact, without a NUL or spare bytes behind it, so reading
 * too far shows up. Expected results are positions in the input as well as codes, so a changed
 * literal often changes a number beside it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>

#include "base/result.h"
#include "http/header/response_block.h"
#include "http/header/response_fields.h"
#include "http/header/response_header.h"
#include "support/limited_memory.h"

namespace {

using http::RequestHead;
using http::ResponseBlock;
using http::ResponseFields;

constexpr int32_t kBadResponse = base::ErrorCode(0x80431064);
constexpr int32_t kTooLong = base::ErrorCode(0x80431073);
constexpr int32_t kNoSuchField = base::ErrorCode(0x80432025);
constexpr int32_t kBadStatusLine = base::ErrorCode(0x80432060);
constexpr int32_t kBadParserArgument = base::ErrorCode(0x804321fe);

// A text in memory of exactly its size, so that the address sanitizer notices a read past its end.
class Exact {
 public:
  // No NUL is added, so a parser that looks for one runs past the allocation. An empty text still
  // gets a pointer that is not null.
  explicit Exact(std::string_view text)
      : bytes_(std::make_unique<char[]>(text.size())), size_(text.size()) {
    std::ranges::copy(text, bytes_.get());
  }
  const char* data() const { return bytes_.get(); }
  uint32_t size() const { return static_cast<uint32_t>(size_); }
  std::string_view text() const { return {bytes_.get(), size_}; }

 private:
  std::unique_ptr<char[]> bytes_;
  size_t size_;
};

struct StatusLine {
  explicit StatusLine(std::string_view line) {
    const Exact exact(line);
    const char* text = nullptr;
    uint32_t length = 0;
    result =
        kroHttpParseStatusLine(exact.data(), exact.size(), &major, &minor, &status, &text, &length);
    reason = std::string(text, length);
  }

  int32_t result;
  // These initial values are set before the constructor's body runs, so a number the parser did
  // not write shows as -1.
  int32_t major = -1;
  int32_t minor = -1;
  int32_t status = -1;
  std::string reason;
};

TEST(StatusLine, Parts) {
  const struct {
    const char* line;
    int32_t result, major, minor, status;
    const char* reason;
  } kCases[] = {
      {"HTTP/1.1 404 Not Found\r\n", 24, 1, 1, 404, " Not Found"},
      {"HTTP/1.0 200\n\n", 13, 1, 0, 200, ""},
      {"HTTP/12.34 999\r\nX: y\r\n\r\n", 16, 12, 34, 999, ""},
      {"HTTP/1.1 2000 OK\r\r\n", 19, 1, 1, 200, "0 OK\r"},
  };
  for (const auto& expected : kCases) {
    const StatusLine line(expected.line);
    EXPECT_EQ(line.result, expected.result) << expected.line;
    EXPECT_EQ(line.major, expected.major);
    EXPECT_EQ(line.minor, expected.minor);
    EXPECT_EQ(line.status, expected.status);
    EXPECT_EQ(line.reason, expected.reason);
  }
}

TEST(StatusLine, RefusesOthers) {
  const std::string good = "HTTP/1.1 200 OK\r\n";
  // Each shorter beginning is refused, even the one that lacks only the final "\n".
  for (size_t size = 0; size < good.size(); size++) {
    EXPECT_EQ(StatusLine(good.substr(0, size)).result, kBadStatusLine) << size;
  }
  for (const char* bad :
       {"http/1.1 200 OK\n", "HTTP/1 200 OK\n", "HTTP/.1 200 OK\n", "HTTP/1.1  200 OK\n",
        "HTTP/-1.1 200 OK\n", "HTTP/1.1 20 OK\n", "HTTP/1.1 -20 OK\n", "HTTP/1.1 20\n",
        "HTTP/4294967297.1 200 OK\n", "\r\nHTTP/1.1 200 OK\r\n"}) {
    const StatusLine line(bad);
    EXPECT_EQ(line.result, kBadStatusLine) << bad;
    EXPECT_EQ(line.major, 0);
  }
  int32_t number;
  const char* reason;
  uint32_t length;
  EXPECT_EQ(kroHttpParseStatusLine(nullptr, 9, &number, &number, &number, &reason, &length),
            kBadStatusLine);
  // The line itself is valid, so the error can only come from the null output pointer. A null
  // header, above, is reported as a bad status line instead.
  EXPECT_EQ(
      kroHttpParseStatusLine("HTTP/1.1 200\n", 13, &number, &number, nullptr, &reason, &length),
      kBadParserArgument);
}

// Calls the public lookup. `end` is what follows the value, if there is one.
int32_t Find(const Exact& header, const char* name, std::string& value, std::string& end) {
  const char* text = "";
  uint32_t length = 0;
  const int32_t result =
      kroHttpParseResponseHeader(header.data(), header.size(), name, &text, &length);
  // The lookup sets a null pointer for a field that is there but empty, and "null" makes this
  // visible in comparisons. The result is then 0, and `end` keeps its earlier content.
  value = text == nullptr ? "null" : std::string(text, length);
  if (result > 0) end = header.text().substr(static_cast<size_t>(result));
  return result;
}

TEST(ResponseHeader, Lookup) {
  // Holds near misses beside the real fields: a longer name that ends in "content-length", a
  // "Location" inside a folded line, a "Last" with a space before its colon, and a last line
  // without an end. Folded values come back raw, with their line breaks and trailing space.
  const Exact header(
      "HTTP/1.1 200 OK\r\n"
      "X-content-length: 1\r\n"
      "content-length:  42\r\n"
      "Folded: a\r\n Location: b\r\n\tc \r\n"
      "Late:\r\n d\r\n"
      "Empty: \r\n"
      "None:\n"
      "Location:e\n"
      "Last : f\r\n"
      "Last: g");
  std::string value, end;
  const struct {
    const char* name;
    const char* value;
    std::string_view next;
  } kFound[] = {
      {"Content-Length", "42", "\r\nFolded"},
      {"FOLDED", "a\r\n Location: b\r\n\tc ", "\r\nLate"},
      {"Late", "d", "\r\nEmpty"},
      {"Location", "e", "\nLast"},
      {"Last", "g", ""},
  };
  for (const auto& expected : kFound) {
    EXPECT_GT(Find(header, expected.name, value, end), 0) << expected.name;
    EXPECT_EQ(value, expected.value);
    EXPECT_EQ(end.substr(0, expected.next.size()), expected.next);
  }
  EXPECT_EQ(end, "");
  for (const char* name : {"Empty", "None"}) {
    EXPECT_EQ(Find(header, name, value, end), 0) << name;
    EXPECT_EQ(value, "null");
  }
  for (const char* name : {"Content", "length", "HTTP/1.1 200 OK", "g"}) {
    EXPECT_EQ(Find(header, name, value, end), kNoSuchField) << name;
  }
  EXPECT_EQ(Find(Exact(""), "Last", value, end), kNoSuchField);

  const char* text;
  uint32_t length;
  EXPECT_EQ(kroHttpParseResponseHeader(nullptr, 1, "a", &text, &length), kBadStatusLine);
  EXPECT_EQ(kroHttpParseResponseHeader("a:b", 3, nullptr, &text, &length), kBadParserArgument);
  EXPECT_EQ(kroHttpParseResponseHeader("a:b", 3, "a", &text, nullptr), kBadParserArgument);
}

TEST(ResponseHeader, EveryFieldOfAName) {
  // Each call moves `rest` behind the field it found. An empty value is still a found field, so
  // the loop goes on past the two empty cookies and collects four.
  std::string_view rest = "Set-Cookie: a\r\nset-cookie:\r\nSet-Cookie: \r\nX: y\r\nSet-Cookie: b";
  std::string seen;
  while (const auto cookie = http::TakeField(rest, "Set-Cookie")) seen.append(*cookie).append(";");
  EXPECT_EQ(seen, "a;;;b;");
  EXPECT_EQ(rest, "");
}

ResponseFields Read(std::string_view header, const RequestHead& request = {}) {
  ResponseFields fields;
  EXPECT_EQ(http::ReadResponseFields(header, request, fields), 0) << header;
  return fields;
}

TEST(ResponseFields, Body) {
  const std::string ok = "HTTP/1.1 200 OK\r\n";
  // The headers whose location is checked have names of their own, so they still exist when the
  // fields read from them are compared.
  const std::string plain = ok + "Location: /a\r\nContent-Length: 42 \r\n\r\n";
  ResponseFields fields = Read(plain);
  EXPECT_EQ(fields.status, 200);
  EXPECT_EQ(fields.content_length, 42u);
  EXPECT_EQ(fields.location, "/a");
  EXPECT_FALSE(fields.chunked || fields.gzip || fields.close || fields.interim());

  const std::string packed = ok + "Location: \r\nContent-Encoding: GZip\r\n\r\n";
  fields = Read(packed);
  EXPECT_EQ(fields.location, "");
  EXPECT_EQ(fields.content_length, std::nullopt);
  EXPECT_TRUE(fields.gzip);

  // With a transfer coding the length is not used, so even "x" is no error here, while alone it is
  // refused below.
  fields = Read(ok + "Content-Length: x\r\nTransfer-Encoding: Chunked;x\r\n\r\n");
  EXPECT_TRUE(fields.chunked);
  EXPECT_EQ(fields.content_length, std::nullopt);

  // The largest accepted length is that of a signed 64-bit number; one more, in the list below, is
  // refused and not wrapped.
  EXPECT_EQ(Read(ok + "Content-Length: 9223372036854775807\n\n").content_length, INT64_MAX);
  for (const char* length : {"", "x", "-1", "+1", "1x", "1, 1", "9223372036854775808",
                             "100000000000000000000000000000"}) {
    EXPECT_EQ(http::ReadResponseFields(ok + "Content-Length: " + length + "\r\n\r\n", {}, fields),
              kBadResponse)
        << length;
  }
  EXPECT_EQ(http::ReadResponseFields("HTTP/1.1 OK\r\n\r\n", {}, fields), kBadStatusLine);
  EXPECT_EQ(http::ReadResponseFields({}, {}, fields), kBadStatusLine);
}

TEST(ResponseFields, TransferCodings) {
  const std::string coding = "Transfer-Encoding: ";
  const struct {
    std::string lines;
    int32_t result;
    bool chunked;
  } kCases[] = {
      {coding + "Chunked;x\r\n", 0, true},
      {coding + "identity, chunked\r\n", 0, true},
      {coding + "identity\r\nX: y\r\n" + coding + "chunked\r\n", 0, true},
      {coding + "identity\r\n", 0, false},
      {coding + " , \r\n", 0, false},
      {coding + "gzip, chunked\r\n", kBadResponse, false},
      {coding + "chunked\r\n" + coding + "gzip\r\n", kBadResponse, false},
  };
  for (const auto& [lines, result, chunked] : kCases) {
    ResponseFields fields;
    EXPECT_EQ(http::ReadResponseFields("HTTP/1.1 200 OK\r\n" + lines + "\r\n", {}, fields), result)
        << lines;
    EXPECT_EQ(fields.chunked, chunked) << lines;
  }
}

TEST(ResponseFields, EndOfTheConnection) {
  RequestHead direct;
  RequestHead by_proxy;
  by_proxy.proxy = true;
  RequestHead in_tunnel = by_proxy;
  in_tunnel.tls = true;
  RequestHead for_tunnel = in_tunnel;
  for_tunnel.method = KRO_HTTP_METHOD_CONNECT;
  const struct {
    const char* header;
    const RequestHead& request;
    bool close;
  } kCases[] = {
      {"HTTP/1.1 200 OK\n\n", direct, false},
      {"HTTP/1.0 200 OK\n\n", direct, true},
      {"HTTP/0.9 200 OK\n\n", direct, true},
      {"HTTP/1.0 200 OK\nConnection: keep-alive\n\n", direct, false},
      {"HTTP/1.1 200 OK\nConnection: Close\n\n", direct, true},
      {"HTTP/1.1 200 OK\nConnection:\n\n", direct, false},
      {"HTTP/1.1 200 OK\nProxy-Connection: close\n\n", direct, false},
      {"HTTP/1.1 200 OK\n\n", by_proxy, true},
      {"HTTP/1.1 200 OK\nConnection: keep-alive\n\n", by_proxy, true},
      {"HTTP/1.1 200 OK\nProxy-Connection: keep-alive\n\n", by_proxy, false},
      {"HTTP/1.1 200 OK\n\n", in_tunnel, false},
      {"HTTP/1.1 200 OK\nConnection: close\n\n", in_tunnel, true},
      {"HTTP/1.1 200 OK\n\n", for_tunnel, false},
      {"HTTP/1.1 407 No\nProxy-Connection: close\n\n", for_tunnel, true},
  };
  for (const auto& [header, request, close] : kCases) {
    EXPECT_EQ(Read(header, request).close, close) << header;
  }
}

// Random damage: the texts that the parsers find are inside the header, and every search ends.
TEST(ResponseFields, DamagedHeaders) {
  const std::string good =
      "HTTP/1.1 200 OK\r\nSet-Cookie: a=b\r\nContent-Length: 12\r\nLocation: /x\r\n y\r\n"
      "Connection: close\r\nSet-Cookie:\r\nTransfer-Encoding: chunked\r\n\r\n";
  // The fixed seed repeats the same damage on each run, so a failure can be reproduced.
  std::mt19937 random(1);
  const auto below = [&](size_t limit) { return random() % limit; };
  for (int round = 0; round < 20000; round++) {
    // The "+ 1" lets the whole header through as well as the empty one.
    std::string text = good.substr(0, below(good.size() + 1));
    for (size_t changes = below(4); changes > 0 && !text.empty(); changes--) {
      // The literal has nine characters with its inner NUL, so the index stays from 0 to 8 and
      // does not reach the NUL that ends it.
      text[below(text.size())] = "\r\n: \t\0HL1"[below(9)];
    }
    const Exact header(text);
    ResponseFields fields;
    // The result is ignored because a damaged header may be accepted or refused; only the reads
    // matter.
    http::ReadResponseFields(header.text(), {}, fields);
    std::string_view rest = header.text();
    while (const auto value = http::TakeField(rest, "Set-Cookie")) {
      // A value has to end before the rest begins, and the rest has to keep the header's end, or
      // the search would leave the text or go backwards.
      ASSERT_LE(value->data() + value->size(), rest.data());
      ASSERT_EQ(rest.data() + rest.size(), header.data() + header.size());
    }
  }
}

// Feeds `text` in pieces of `size` bytes until the header is complete, and returns the rest.
std::string Feed(ResponseBlock& block, std::string_view text, size_t size) {
  while (!block.complete() && !text.empty()) {
    // Each piece is freed at the end of its round, so the block has to keep its own copy of the
    // bytes.
    const Exact piece(text.substr(0, size));
    std::string_view received = piece.text();
    EXPECT_EQ(block.Take(received, 5000), 0);
    // Only a completed header may leave bytes behind; they belong to what follows it.
    EXPECT_TRUE(block.complete() || received.empty());
    text.remove_prefix(piece.size() - received.size());
  }
  return std::string(text);
}

TEST(ResponseBlock, EndsAtTheFirstEmptyLine) {
  // Line ends may be mixed. A "\r\r\n" is not an empty line, because one "\r" remains on it, and
  // an empty line before the status line does not end the header.
  const std::string kHeaders[] = {
      "HTTP/1.1 200 OK\r\nX: y\r\n\r\n", "HTTP/1.1 200 OK\nX: y\n\n",
      "HTTP/1.1 200 OK\r\nX: y\n\r\n",   "HTTP/1.1 200 OK\n\r\r\nX\r\n\n",
      "\r\nHTTP/1.1 200 OK\r\n\r\n",
  };
  for (const std::string& header : kHeaders) {
    // The extra 8 bytes are "\r\n\r\nbody", so the last size delivers everything at once. The
    // second empty line must stay in the rest.
    for (size_t size = 1; size <= header.size() + 8; size++) {
      LimitedMemory memory;
      ResponseBlock block(&memory);
      EXPECT_EQ(Feed(block, header + "\r\n\r\nbody", size), "\r\n\r\nbody");
      EXPECT_TRUE(block.complete());
      EXPECT_EQ(block.text(), header);
    }
    LimitedMemory memory;
    ResponseBlock block(&memory);
    Feed(block, header.substr(0, header.size() - 1), header.size());
    EXPECT_FALSE(block.complete()) << header;
  }
}

TEST(ResponseBlock, InterimResponses) {
  LimitedMemory memory;
  ResponseBlock block(&memory);
  std::string rest =
      "HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nbody";
  rest = Feed(block, rest, 1000);
  EXPECT_TRUE(Read(block.text()).interim());
  // A completed block takes the next response only after it is cleared.
  block.Clear();
  EXPECT_FALSE(block.complete());
  EXPECT_EQ(Feed(block, rest, 1000), "body");
  EXPECT_EQ(Read(block.text()).status, 200);
}

TEST(ResponseBlock, SizeLimit) {
  const struct {
    size_t header;
    int32_t limit;
    int32_t result;
  } kCases[] = {
      {6000, 5000, kTooLong},
      {5001, 5000, kTooLong},
      {5000, 5000, 0},
      {1501, 1500, kTooLong},
      {1200, 1000, kBadResponse},
      {1000, 1000, 0},
      {100, 0, kBadResponse},
      {100000, -1, 0},
  };
  for (const auto& [size, limit, result] : kCases) {
    const std::string header = std::string(size - 4, 'x') + "\r\n\r\n";
    for (const size_t piece : {size_t{1}, size_t{1400}, size}) {
      LimitedMemory memory;
      ResponseBlock block(&memory);
      std::string_view rest = header;
      int32_t taken = 0;
      while (taken == 0 && !rest.empty()) {
        std::string_view received = rest.substr(0, piece);
        const size_t given = received.size();
        taken = block.Take(received, limit);
        rest.remove_prefix(given - received.size());
      }
      EXPECT_EQ(taken, result) << size << " " << limit << " " << piece;
      EXPECT_EQ(block.complete(), result == 0);
      // The block must not reserve more than the limit allows. For -1 the cast gives the largest
      // 32-bit number, so the check holds there too.
      EXPECT_LE(memory.in_use(), static_cast<uint32_t>(limit));
    }
  }
}

TEST(ResponseBlock, NoMemory) {
  LimitedMemory memory(1);
  ResponseBlock block(&memory);
  const std::string line(1000, 'x');
  std::string_view received = line;
  // This line uses up the one allocation, so the next has no room to grow. The failed call must
  // neither take bytes from `received` nor change the text.
  EXPECT_EQ(block.Take(received, 5000), 0);
  received = line;
  EXPECT_EQ(block.Take(received, 5000), base::ErrorCode(0x80431022));
  EXPECT_EQ(received.size(), line.size());
  EXPECT_EQ(block.text(), line);
}

TEST(ResponseBlock, Http09) {
  LimitedMemory memory;
  // None of these can still become "HTTP/", so the block is filled with a made-up status line and
  // the body can be read as it is. The case of the letters counts, as "h" shows.
  for (const char* start : {"<html", "HTTPS", "h", "HTX"}) {
    ResponseBlock block(&memory);
    EXPECT_EQ(block.AcceptHttp09(start), 0);
    EXPECT_TRUE(block.complete()) << start;
    EXPECT_EQ(block.text(), "HTTP/0.9 200 OK\r\n\r\n");
    EXPECT_EQ(Read(block.text()).status, 200);
  }
  // These may still turn into a normal status line or already begin one, so the block stays open
  // without an error.
  for (const char* start : {"HTTP/", "HT", ""}) {
    ResponseBlock block(&memory);
    EXPECT_EQ(block.AcceptHttp09(start), 0);
    EXPECT_FALSE(block.complete()) << start;
  }
}

}  // namespace
