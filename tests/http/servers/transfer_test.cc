// Bodies in both directions.

#include "http/servers/web_fixture.h"

namespace {

using testing::ElementsAre;

constexpr size_t kRequestNumberField = 2;

class TransferTest : public WebFixture, public testing::WithParamInterface<const char*> {
 protected:
  const int32_t connection_ = client_.Connection(GetParam());
};
INSTANTIATE_TEST_SUITE_P(, TransferTest, testing::Values(kPlain, kTls),
                         [](const auto& test) { return test.index == 0 ? "Plain" : "Tls"; });

Answer PutInPieces(int32_t connection, const std::string& target, std::string_view body,
                   bool chunked) {
  const Request request(connection, target, KRO_HTTP_METHOD_PUT, chunked ? 0 : body.size());
  EXPECT_EQ(kroHttpSetChunkedTransferEnabled(request.id, chunked), 0);
  for (size_t size = 1; size < body.size(); size = size * 3 % 700'001) {
    if (const int32_t result = kroHttpSendRequest(request.id, body.data(), size); result < 0) {
      return {result};
    }
    body.remove_prefix(size);
  }
  if (!chunked) return request.Finish(body);
  const int32_t result = kroHttpSendRequest(request.id, body.data(), body.size());
  return result < 0 ? Answer{result} : request.Finish();
}

TEST_P(TransferTest, DownloadsALargeFileTwiceOnOneConnection) {
  const std::string whole = RandomBytes(100 << 20);
  Serve("large", whole);
  for (const uint32_t room_size : {1 << 20, 70'001}) {
    const Request request(connection_, "/large");
    ASSERT_EQ(kroHttpSendRequest(request.id, nullptr, 0), 0);
    int32_t type = -1;
    uint64_t length = 0;
    EXPECT_EQ(kroHttpGetResponseContentLength(request.id, &type, &length), 0);
    EXPECT_EQ(type, 0);
    EXPECT_EQ(length, 104857600u);

    std::string room(room_size, 0);
    std::string_view rest = whole;
    for (int32_t size; (size = kroHttpReadData(request.id, room.data(), room_size)) != 0;) {
      ASSERT_GT(size, 0);
      ASSERT_TRUE(rest.starts_with({room.data(), static_cast<size_t>(size)})) << rest.size();
      rest.remove_prefix(size);
    }
    EXPECT_EQ(rest.size(), 0u);
  }
  EXPECT_THAT(nginx_.Log(2, kRequestNumberField), ElementsAre("1", "2"));
}

TEST_P(TransferTest, DecodesGzipAndKeepsTheConnection) {
  const std::string text = Prose(200'000);
  Serve("chunked", text);
  Serve("with_length", text);
  lab::Run("gzip " + File("with_length").string());
  ASSERT_EQ(kroHttpSetAcceptEncodingGZIPEnabled(connection_, 1), 0);
  for (const uint32_t room : {512, 200'000, 1 << 20}) {
    for (const auto& [target, expected_type] : {std::pair("/chunked", 2), {"/with_length", 1}}) {
      const Request request(connection_, target);
      EXPECT_EQ(request.Finish({}, room), Ok(text));
      int32_t type = -1;
      uint64_t length;
      EXPECT_EQ(kroHttpGetResponseContentLength(request.id, &type, &length), 0);
      EXPECT_EQ(type, expected_type);
    }
  }
  EXPECT_THAT(nginx_.Log(6, kRequestNumberField), ElementsAre("1", "2", "3", "4", "5", "6"));
}

// The reads are so small that nearly all bytes have left the socket long before the caller reads
// them.
TEST_P(TransferTest, ANonBlockingCallerThatWaitsBeforeEachReadGetsAll) {
  const std::string text = Prose(50'000);
  Serve("text", text);
  KroHttpEpollHandle handle;
  ASSERT_EQ(kroHttpCreateEpoll(client_.http, &handle), 0);
  const auto reported = [&] {
    KroHttpNBEvent event;
    return kroHttpWaitRequest(handle, &event, 1, 20'000'000) == 1;
  };
  for (const bool gzip : {false, true}) {
    const Request request(connection_, "/text");
    ASSERT_EQ(kroHttpSetAcceptEncodingGZIPEnabled(request.id, gzip), 0);
    ASSERT_EQ(kroHttpSetNonblock(request.id, 1), 0);
    ASSERT_EQ(kroHttpSetEpoll(request.id, handle, nullptr), 0);
    int32_t result;
    while ((result = kroHttpSendRequest(request.id, nullptr, 0)) == http::kWouldBlock) {
      ASSERT_TRUE(reported());
    }
    ASSERT_EQ(result, 0);

    std::string body;
    while (body.size() < text.size()) {
      ASSERT_TRUE(reported()) << "after " << body.size();
      char room[100];
      result = kroHttpReadData(request.id, room, sizeof room);
      if (result == http::kWouldBlock) continue;
      ASSERT_GT(result, 0);
      body.append(room, result);
    }
    EXPECT_EQ(Ok(body), Ok(text));
  }
  EXPECT_EQ(kroHttpDestroyEpoll(client_.http, handle), 0);
}

TEST_P(TransferTest, UploadsInUnevenPieces) {
  const std::string body = RandomBytes(10 << 20);
  EXPECT_THAT(PutInPieces(connection_, "/fixed", body, false), HasStatus(201));
  EXPECT_TRUE(lab::Content(File("fixed")) == body);
  EXPECT_THAT(PutInPieces(connection_, "/chunked", body, true), HasStatus(201));
  EXPECT_TRUE(lab::Content(File("chunked")) == body);
}

TEST_P(TransferTest, AChallengedUploadIsSentAgainOnlyIfItCameInOnePiece) {
  const std::string body = RandomBytes(1 << 20);
  Serve("private/other", "");
  const std::string url = "http://user:secret@localhost/private/file";
  for (const bool chunked : {false, true}) {
    const lab::WebClient stranger;
    ASSERT_EQ(stranger.Trust(authority_), 0);
    EXPECT_THAT(PutInPieces(stranger.Connection(GetParam()), url, body, chunked), HasStatus(401));
    EXPECT_FALSE(exists(File("private/file")));
  }
  EXPECT_THAT(Request(connection_, url, KRO_HTTP_METHOD_PUT, body.size()).Finish(body),
              HasStatus(201));
  EXPECT_TRUE(lab::Content(File("private/file")) == body);
}

TEST_P(TransferTest, ConnectsAgainInTheSameWayAfterAClose) {
  EXPECT_EQ(Get(connection_, "/closing"), Ok("ok"));
  EXPECT_EQ(Get(connection_, "/ok"), Ok("ok"));
  EXPECT_THAT(nginx_.Log(2, kRequestNumberField), ElementsAre("1", "1"));
}

using KeepAliveTest = WebFixture;

TEST_F(KeepAliveTest, AConnectionThatTheServerHasGivenUpIsReplaced) {
  Serve("a", "text");
  const int32_t connection = client_.Connection("http://localhost:8082");
  EXPECT_EQ(Get(connection, "/a"), Ok("text"));
  lab::Await("ss -Ht state close-wait | grep -q :8082");
  EXPECT_EQ(Get(connection, "/a"), Ok("text"));
  EXPECT_THAT(nginx_.Log(2, kRequestNumberField), ElementsAre("1", "1"));
}

}  // namespace
