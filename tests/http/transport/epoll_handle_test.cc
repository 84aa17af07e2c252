/*
 * Checks which events an epoll handle reports for a transport, and how waits on it end.
 * Transport::Watch ties the connection to a handle under an id, and the Wait helper then returns
 * what that handle has to report, with a timeout of 0 for a mere look. Tests that need a blocked
 * waiter start it on a thread of its own and use AwaitWaiter before they go on.
 */
#include "http/transport/epoll_handle.h"

#include <gmock/gmock.h>

#include <atomic>
#include <future>

#include "http/transport/transport_fixture.h"
#include "support/eventually.h"

namespace http {
namespace {

using namespace std::chrono_literals;
using testing::AnyOf;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::IsEmpty;

constexpr int32_t kId = 0x30010001;
constexpr int32_t kLong = 30'000'000;

std::shared_ptr<EpollHandle> MakeHandle() {
  std::shared_ptr<EpollHandle> handle;
  EXPECT_EQ(EpollHandle::Create(std::make_shared<std::pmr::synchronized_pool_resource>(), handle),
            0);
  return handle;
}

// There is room for four events, so a second report for the same id would show up. A failed wait
// fails the test and yields an empty list.
std::vector<EpollHandle::Event> Wait(EpollHandle& handle, int32_t timeout = 0) {
  std::vector<EpollHandle::Event> events(4);
  const int32_t count = handle.Wait(events, timeout);
  EXPECT_GE(count, 0);
  events.resize(std::max(count, 0));
  return events;
}

// Returns when a thread waits on an epoll handle, the only thing that these tests wait on.
void AwaitWaiter() {
  EXPECT_TRUE(Eventually([] {
    KroNetSockInfo all[16];
    const int32_t count = kroNetGetSockInfo(-1, all, std::size(all), 0);
    return std::any_of(all, all + count, [](const auto& info) { return (info.marks & 0x3) != 0; });
  }));
}

auto IsOnly(uint32_t events) { return ElementsAre(FieldsAre(kId, events)); }

class EpollHandleTest : public TransportFixture {
 protected:
  void SetUp() override {
    TransportFixture::SetUp();
    handle_ = MakeHandle();
    Connect({.non_blocking = true});
  }

  std::shared_ptr<EpollHandle> handle_;
};

TEST_F(EpollHandleTest, KeepsTheLastArgumentOfAnAttachedId) {
  int argument;
  ASSERT_EQ(handle_->Attach(kId, nullptr), 0);
  ASSERT_EQ(handle_->Attach(kId, &argument), 0);
  EXPECT_EQ(handle_->ArgumentOf(kId), &argument);
  handle_->Detach(kId);
  EXPECT_EQ(handle_->ArgumentOf(kId), std::nullopt);

  // This pointer shares ownership with handle_ but points to the null resource, which throws at
  // each allocation. Create succeeds with it nevertheless, so the shortage first shows in Attach,
  // as kNoMemory.
  const std::shared_ptr<std::pmr::memory_resource> none(handle_, std::pmr::null_memory_resource());
  std::shared_ptr<EpollHandle> poor;
  ASSERT_EQ(EpollHandle::Create(none, poor), 0);
  EXPECT_EQ(poor->Attach(kId, nullptr), kNoMemory);
}

TEST_F(EpollHandleTest, ReportsWhatIsWatchedForUntilTheSocketIsClosed) {
  ASSERT_EQ(transport_.Watch(handle_, kId, KRO_NET_EPOLLOUT), 0);
  EXPECT_THAT(Wait(*handle_), IsOnly(KRO_NET_EPOLLOUT));
  // A new watch replaces the old one: the socket is still writable, but that is no longer
  // reported.
  ASSERT_EQ(transport_.Watch(handle_, kId, KRO_NET_EPOLLIN), 0);
  EXPECT_THAT(Wait(*handle_, 5'000), IsEmpty());
  PeerSends("ab");
  EXPECT_THAT(Wait(*handle_), IsOnly(KRO_NET_EPOLLIN));
  ASSERT_EQ(transport_.Watch(handle_, kId, KRO_NET_EPOLLIN, true), 0);
  EXPECT_THAT(Wait(*handle_), IsOnly(KRO_NET_EPOLLIN));

  // The new socket has the old one's number.
  Connect({.non_blocking = true});
  PeerSends("ab");
  // The unread bytes are not reported, because the watch belonged to the closed socket. The new
  // one needs a Watch of its own.
  EXPECT_THAT(Wait(*handle_), IsEmpty());
  ASSERT_EQ(transport_.Watch(handle_, kId, KRO_NET_EPOLLIN), 0);
  EXPECT_THAT(Wait(*handle_), IsOnly(KRO_NET_EPOLLIN));
  transport_.Abort();
  // Only the abort is reported, although "ab" is still unread.
  EXPECT_THAT(Wait(*handle_), IsOnly(KRO_NET_EPOLLABORT));
}

TEST_F(EpollHandleTest, BytesThatHaveLeftTheSocketAreReadable) {
  PeerSends("ab");
  // This moves both bytes into the transport's buffer and leaves "b" there. The socket itself has
  // nothing more to report, so the Watch below has to wake the waiter.
  EXPECT_EQ(Receive(1), "a");
  auto waiting = std::async(std::launch::async, [&] { return Wait(*handle_, kLong); });
  AwaitWaiter();
  ASSERT_EQ(transport_.Watch(handle_, kId, KRO_NET_EPOLLIN), 0);
  ASSERT_EQ(waiting.wait_for(20s), std::future_status::ready);
  EXPECT_THAT(waiting.get(), IsOnly(KRO_NET_EPOLLIN));
  EXPECT_THAT(Wait(*handle_, -1), IsOnly(KRO_NET_EPOLLIN));

  EXPECT_EQ(Receive(1), "b");
  ASSERT_EQ(transport_.Watch(handle_, kId, KRO_NET_EPOLLIN), 0);
  EXPECT_THAT(Wait(*handle_), IsEmpty());
}

TEST_F(EpollHandleTest, AWatchMovesToAnotherHandleAndOutlivesIt) {
  std::shared_ptr<EpollHandle> other = MakeHandle();
  ASSERT_EQ(transport_.Watch(handle_, kId, KRO_NET_EPOLLOUT), 0);
  ASSERT_EQ(transport_.Watch(other, kId, KRO_NET_EPOLLOUT), 0);
  EXPECT_THAT(Wait(*handle_), IsEmpty());
  EXPECT_THAT(Wait(*other), IsOnly(KRO_NET_EPOLLOUT));

  // The old handle is given up first, since a plain assignment would make the new handle while the
  // old one still existed.
  other = nullptr;
  other = MakeHandle();
  EXPECT_THAT(Wait(*other), IsEmpty());
  ASSERT_EQ(transport_.Watch(other, kId, KRO_NET_EPOLLOUT), 0);
  EXPECT_THAT(Wait(*other), IsOnly(KRO_NET_EPOLLOUT));
}

TEST_F(EpollHandleTest, AnAbortEndsAllWaitsForGood) {
  std::atomic<int> begun = 0;
  const auto wait = [&] {
    EpollHandle::Event event;
    // The count rises just before the call, so three begun waits need not all have reached the
    // handle when the abort comes. This is why either abort code is accepted below. A wait that
    // starts after the abort gets kAborted.
    ++begun;
    return handle_->Wait({&event, 1}, -1);
  };
  std::future<int32_t> waits[3];
  for (auto& result : waits) result = std::async(std::launch::async, wait);
  EXPECT_TRUE(Eventually([&] { return begun == 3; }));
  AwaitWaiter();
  EXPECT_EQ(handle_->Abort(), 0);
  for (auto& result : waits) EXPECT_THAT(result.get(), AnyOf(net::kAborted, kAborted));
  EXPECT_EQ(wait(), kAborted);
}

}  // namespace
}  // namespace http
