// Many threads make all kinds of requests in one context, while another aborts and deletes them.
#include <atomic>
#include <thread>
#include <vector>

#include "http/servers/web_fixture.h"

namespace {

constexpr int kThreads = 8;
constexpr int kRequests = 20'000;

class SoakTest : public WebFixture {
 protected:
  void SetUp() override {
    WebFixture::SetUp();
    Serve("text", text_);
    Serve("private/a", "private");
    ASSERT_EQ(kroHttpSetAcceptEncodingGZIPEnabled(client_.settings, 1), 0);
  }

  int32_t HttpBytesInUse() {
    EXPECT_EQ(kroHttpCookieFlush(client_.http), 0);
    EXPECT_EQ(kroHttpAuthCacheFlush(client_.http), 0);
    EXPECT_EQ(kroHttpRedirectCacheFlush(client_.http), 0);
    KroHttpMemoryPoolStats stats = {};
    EXPECT_EQ(kroHttpGetMemoryPoolStats(client_.http, &stats), 0);
    return stats.currentInuseSize;
  }

  int32_t SslBytesInUse() {
    KroSslMemoryPoolStats stats = {};
    EXPECT_EQ(kroSslGetMemoryPoolStats(client_.ssl, &stats), 0);
    return stats.inUse;
  }

  void Work(int thread, int32_t shared) {
    const int32_t plain = client_.Connection(kPlain);
    const int32_t tls = client_.Connection(kTls);
    std::minstd_rand random(thread + 1);
    for (int i = 0; i < kRequests / kThreads && !HasFailure(); ++i) {
      const int32_t connections[] = {plain, plain, tls, shared};
      const int32_t connection = connections[random() % 4];
      switch (random() % 10) {
        case 0:
          EXPECT_EQ(Request(connection, "/text").Finish({}, 1000), Ok(text_));
          break;
        case 1:
          EXPECT_EQ(Get(connection, "/302?/cookie"), Ok("ok"));
          break;
        case 2:
          EXPECT_EQ(Get(connection, "/301?http://127.0.0.1:8080/ok" + std::to_string(i % 20)),
                    Ok("ok"));
          break;
        case 3:
          EXPECT_EQ(Get(connection, "http://user:secret@localhost/private/a"), Ok("private"));
          break;
        case 4:
          EXPECT_EQ(Request(connection, "/ok", KRO_HTTP_METHOD_POST, 5).Finish("hello"), Ok("ok"));
          break;
        case 5:
          GetDisturbed(thread, connection, random() % 2 == 0 ? "/slow/text" : "/302?/text");
          break;
        default:
          EXPECT_EQ(Get(connection, "/ok"), Ok("ok"));
      }
    }
    EXPECT_EQ(kroHttpDeleteConnection(plain), 0);
    EXPECT_EQ(kroHttpDeleteConnection(tls), 0);
  }

  // The abort may have come too late to end the request. But a part of the body must never be taken
  // for the whole.
  void GetDisturbed(int thread, int32_t connection, const char* target) {
    const Request request(connection, target);
    EXPECT_EQ(kroHttpSetAcceptEncodingGZIPEnabled(request.id, 0), 0);
    victims_[thread] = request.id;
    const Answer answer = request.Finish();
    if (answer.result < 0) {
      ++failed_;
    } else {
      EXPECT_EQ(answer, Ok(text_));
    }
  }

  void Disturb(std::stop_token stop) {
    for (std::minstd_rand random; !stop.stop_requested(); usleep(random() % 300)) {
      for (std::atomic<int32_t>& victim : victims_) {
        const int32_t request = victim.exchange(0);
        if (request != 0) (random() % 2 == 0 ? kroHttpAbortRequest : kroHttpDeleteRequest)(request);
      }
    }
  }

  const std::string text_ = Prose(20'000);
  std::atomic<int32_t> victims_[kThreads] = {};
  std::atomic<int> failed_ = 0;
};

TEST_F(SoakTest, EveryAnswerIsRightAndNothingIsLeft) {
  const auto descriptors = OpenDescriptors();
  const int32_t http_bytes = HttpBytesInUse();
  const int32_t ssl_bytes = SslBytesInUse();
  const int32_t shared = client_.Connection(kPlain);
  {
    const std::jthread disturber([this](std::stop_token stop) { Disturb(stop); });
    std::vector<std::jthread> workers;
    for (int i = 0; i < kThreads; ++i) workers.emplace_back([=, this] { Work(i, shared); });
  }
  EXPECT_EQ(kroHttpDeleteConnection(shared), 0);
  EXPECT_GT(failed_, kRequests / 40);
  EXPECT_EQ(OpenDescriptors(), descriptors);
  EXPECT_EQ(HttpBytesInUse(), http_bytes);
  EXPECT_EQ(SslBytesInUse(), ssl_bytes);
}

}  // namespace
