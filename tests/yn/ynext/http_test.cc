// Tests of HTTP transactions, the pool of connections, and URLs.
#include "http/client/web_contexts.h"
#include "net/libnet/library.h"
#include "support/code.h"
#include "support/device.h"
#include "support/eventually.h"
#include "support/scripted_server.h"
#include "yn/ynext/http/http_connection_pool.h"
#include "yn/ynext/http/http_trans.h"
#include "yn/ynext/http/http_uri.h"
#include "yn/ynext/test_allocator.h"

namespace kro::yn {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

class HttpTransTest : public DeviceTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(kroNetInit(), 0);
    ASSERT_EQ(contexts_.Open("test", {0x10000, 0x20000, 0x20000}), 0);
    ASSERT_EQ(template_.Init(contexts_.http(), nullptr, KRO_HTTP_VERSION_1_1, false), 0);
    handle_.Init();
  }

  uint32_t Open(const ScriptedServer& server, HttpConnectionPool* pool = nullptr) {
    trans_.Destroy();
    return trans_.Init(template_, pool, KRO_HTTP_METHOD_GET, server.Url().c_str(), 0);
  }
  uint32_t Send() { return trans_.SendRequest(&handle_, nullptr, 0); }

  TestAllocator allocator_;
  http::WebContexts contexts_;
  HttpTemplate template_;
  Handle handle_;
  HttpConnectionPool pool_{&allocator_};
  HttpTrans trans_{&allocator_};
};

TEST_F(HttpTransTest, SendsItsBodyInPiecesAndReadsOrDrainsTheAnswer) {
  ScriptedServer server({Response(201, "0123456789" + std::string(100'000, 'x'))});
  ASSERT_EQ(
      trans_.Init(template_, KRO_HTTP_METHOD_POST, "http", "127.0.0.1", server.port(), "/p", 0), 0);
  EXPECT_EQ(Code(trans_.Init(template_, KRO_HTTP_METHOD_GET, "http://h/", 0)), 0x80559e03);
  trans_.SetRequestContentType("text/plain");
  trans_.SetRequestContentLength(4);
  uint32_t count;
  ASSERT_EQ(trans_.Write(&handle_, "ab", 2, &count), 0);
  ASSERT_EQ(trans_.Write(&handle_, "cd", 2, &count), 0);
  EXPECT_THAT(server.requests().at(0), AllOf(StartsWith("POST /p "), EndsWith("\r\n\r\nabcd"),
                                             HasSubstr("Content-Type: text/plain\r\n")));
  int32_t status;
  bool known;
  uint64_t length;
  ASSERT_EQ(trans_.GetResponseStatusCode(&handle_, &status), 0);
  ASSERT_EQ(trans_.GetResponseContentLength(&handle_, &known, &length), 0);
  EXPECT_EQ(std::tuple(status, known, length), std::tuple(201, true, 100'010u));

  char first[10];
  ASSERT_EQ(trans_.Read(&handle_, first, sizeof(first), &count), 0);
  EXPECT_EQ(std::string(first, count), "0123456789");
  allocator_.left = 0;
  EXPECT_EQ(trans_.SkipResponse(&handle_), TestAllocator::kNoMemory);
  allocator_.left = 1;
  ASSERT_EQ(trans_.RecvResponse(&handle_, nullptr, 0, &count), 0);
  EXPECT_EQ(count, 100'000u);
}

TEST_F(HttpTransTest, TheRestOfARefusedBodyIsDropped) {
  ScriptedServer server([](Peer& peer) { peer.ReadHeader(), peer.Send(Response(413)); });
  const std::string piece(1 << 20, 'x');
  ASSERT_EQ(trans_.Init(template_, KRO_HTTP_METHOD_POST, server.Url().c_str(), 40 * piece.size()),
            0);
  for (int i = 0; i < 40; ++i) {
    uint32_t count = 0;
    ASSERT_EQ(trans_.Write(&handle_, piece.data(), piece.size(), &count), 0);
    ASSERT_EQ(count, piece.size());
  }
  int32_t status;
  ASSERT_EQ(trans_.GetResponseStatusCode(&handle_, &status), 0);
  EXPECT_EQ(status, 413);
}

TEST_F(HttpTransTest, AChunkedAnswerHasNoKnownLength) {
  ScriptedServer server({"HTTP/1.1 200 X\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n\r\n"});
  Open(server);
  ASSERT_EQ(Send(), 0u);
  bool known = true;
  uint64_t length;
  ASSERT_EQ(trans_.GetResponseContentLength(&handle_, &known, &length), 0);
  EXPECT_FALSE(known);
}

TEST_F(HttpTransTest, ASilentServerIsLeftByTimeOutOrByCancellation) {
  std::atomic<int> heard = 0;
  ScriptedServer server([&](Peer& peer) { peer.ReadHeader(), ++heard, peer.ReadToEnd(); });
  Open(server);
  ASSERT_EQ(trans_.SetTimeout({.connect = 0, .receive = 1000, .send = 0}), 0);
  EXPECT_EQ(Send(), 0x80431068);

  Open(server);
  std::jthread canceller([&] {
    Eventually([&] { return heard == 2; });
    handle_.Cancel(base::ErrorCode(0x8055a010));
  });
  EXPECT_EQ(Send(), 0x8055a010);
  Open(server);
  EXPECT_EQ(Send(), 0x8055a010);
  EXPECT_EQ(server.connections(), 2);
}

TEST_F(HttpTransTest, TransactionsOfAPoolShareAConnectionUntilItIsInvalid) {
  ScriptedServer server({Response(200), Response(200), Response(200)});
  pool_.Init(2);
  const auto connections_after_a_request = [&] {
    EXPECT_EQ(Open(server, &pool_), 0u);
    EXPECT_EQ(Send(), 0u);
    EXPECT_EQ(trans_.SkipResponse(&handle_), 0);
    return server.connections();
  };
  EXPECT_EQ(connections_after_a_request(), 1);
  EXPECT_EQ(connections_after_a_request(), 1);
  pool_.InvalidateAll();
  EXPECT_EQ(connections_after_a_request(), 2);
}

TEST_F(HttpTransTest, AFullPoolGivesUpAnIdleConnectionButNoLentOne) {
  pool_.Init(2);
  int32_t a, b, c;
  ASSERT_EQ(pool_.GetConnection(template_, "http://a/", &a), 0);
  ASSERT_EQ(pool_.GetConnection(template_, "http://a/", &b), 0);
  EXPECT_EQ(Code(pool_.GetConnection(template_, "http://c/", &c)), 0x80559e12);
  ASSERT_EQ(pool_.ReleaseConnection(a), 0);
  for (int allocations = 0; allocations < 4; ++allocations) {
    allocator_.left = allocations;
    EXPECT_LT(pool_.GetConnection(template_, "http://a:81/", &c), 0);
  }
  allocator_.left = 4;
  ASSERT_EQ(pool_.GetConnection(template_, "http://a:81/", &c), 0);
  EXPECT_EQ(Code(pool_.ReleaseConnection(a)), 0x80559e13);
  EXPECT_LT(kroHttpDeleteConnection(a), 0);
}

TEST(HttpUri, OwnsItsParts) {
  TestAllocator allocator;
  HttpUri uri(&allocator);
  ASSERT_EQ(HttpUri::Parse(&uri, std::string("https://host:8443/a/b?q=1").c_str()), 0);
  char text[64];
  ASSERT_EQ(HttpUri::Build(&uri, text, sizeof(text), nullptr, KRO_HTTP_URI_ALL), 0);
  EXPECT_STREQ(text, "https://host:8443/a/b?q=1");
  allocator.left = 0;
  EXPECT_EQ(HttpUri::Parse(&uri, "http://other/"), TestAllocator::kNoMemory);
  EXPECT_EQ(uri.hostname, nullptr);
}

TEST(HttpUri, JoinsWithExactlyOneSlashOrWritesNothing) {
  char text[16] = "untouched";
  uint32_t size;
  for (const auto& [base, path] : {std::pair("", "/p"), {"//", "/p"}, {"h", "p"}, {"h", ""}}) {
    EXPECT_EQ(Code(HttpUri::Concat(base, path, text, sizeof(text), &size)), 0x80559e11);
  }
  ASSERT_EQ(HttpUri::Concat("http://h///", "/p", nullptr, 0, &size), 0);
  EXPECT_EQ(Code(HttpUri::Concat("http://h///", "/p", text, size - 1, nullptr)), 0x80559e0d);
  EXPECT_STREQ(text, "untouched");
  ASSERT_EQ(HttpUri::Concat("http://h///", "/p", text, size, nullptr), 0);
  EXPECT_STREQ(text, "http://h/p");
}

}  // namespace
}  // namespace kro::yn
