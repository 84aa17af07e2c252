#include "platform/net/event_set.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

#include "platform/net/socket.h"
#include "support/eventually.h"
#include "support/system_calls.h"

namespace platform {

bool operator==(const Event& a, const Event& b) {
  return a.id == b.id && a.events == b.events && a.data == b.data;
}
void PrintTo(const Event& event, std::ostream* out) {
  *out << "{id " << event.id << ", events " << event.events << ", data " << event.data << "}";
}

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

const uint8_t kByte[1] = {};

class EventSetTest : public testing::Test {
 protected:
  std::vector<Event> Wait(int64_t timeout = 0, size_t most = 8) {
    std::vector<Event> events(most);
    const int32_t count = WaitForEvents(set_, events, timeout);
    EXPECT_GE(count, 0);
    events.resize(std::max(count, 0));
    return events;
  }

  static int32_t Udp(SocketAddress* address) {
    const int32_t socket = OpenSocket("udp", kInternet, kDatagram, 0);
    EXPECT_EQ(Bind(socket, {.address = htonl(INADDR_LOOPBACK)}), 0);
    EXPECT_EQ(GetLocalAddress(socket, address), 0);
    return socket;
  }

  const int32_t set_ = OpenEventSet("set");
  SocketAddress address_;
  const int32_t socket_ = Udp(&address_);
};

TEST_F(EventSetTest, KnowsItsMembers) {
  Event event;
  EXPECT_EQ(WaitForEvents(set_, {&event, 0}, 0), -kInvalid);
  EXPECT_EQ(RemoveFromEventSet(set_, socket_), -kBadDescriptor);
  EXPECT_EQ(AddToEventSet(set_, 12345, kReadable, 0), -kBadDescriptor);
  EXPECT_EQ(ChangeInEventSet(set_, 12345, kReadable, 0), -kInvalid);

  EXPECT_EQ(AddToEventSet(set_, socket_, kReadable, 7), 0);
  EXPECT_EQ(AddToEventSet(set_, socket_, kWritable, 7), -kExists);
  EXPECT_THAT(Wait(), IsEmpty());
  EXPECT_EQ(ChangeInEventSet(set_, socket_, kReadable | kWritable, 0xfedcba98), 0);
  ASSERT_EQ(Send(socket_, kByte, 0, &address_), 1);
  const Event both = {socket_, kReadable | kWritable, 0xfedcba98};
  EXPECT_THAT(Wait(1'000'000), ElementsAre(both));
  EXPECT_THAT(Wait(), ElementsAre(both)) << "what stays true comes again";

  EXPECT_EQ(RemoveFromEventSet(set_, socket_), 0);
  EXPECT_EQ(RemoveFromEventSet(set_, socket_), -kBadDescriptor);
  EXPECT_THAT(Wait(), IsEmpty());
  EXPECT_EQ(ChangeInEventSet(set_, socket_, kReadable, 1), 0);
  EXPECT_THAT(Wait(), ElementsAre(Event{socket_, kReadable, 1}));
  EXPECT_EQ(CloseSocket(socket_), 0);
  EXPECT_THAT(Wait(), IsEmpty());
}

TEST_F(EventSetTest, ReportsNoMoreThanFits) {
  std::vector<int32_t> ids;
  for (int i = 0; i < 100; ++i) {
    ids.push_back(OpenSocket("", kInternet, kDatagram, 0));
    ASSERT_EQ(AddToEventSet(set_, ids.back(), kWritable, i), 0);
  }
  std::vector<int32_t> seen;
  for (int round = 0; round < 50 && seen.size() < ids.size(); ++round) {
    for (const Event& event : Wait(0, 7)) {
      if (std::ranges::find(seen, event.id) == seen.end()) seen.push_back(event.id);
    }
  }
  EXPECT_THAT(seen, testing::UnorderedElementsAreArray(ids)) << "nobody is passed over for ever";
}

TEST_F(EventSetTest, WaitsForAConnectionFromBeforeItsBeginning) {
  const int32_t listener = OpenSocket("", kInternet, kStream, 0);
  ASSERT_EQ(AddToEventSet(set_, listener, kReadable, 1), 0);
  const int32_t client = OpenSocket("", kInternet, kStream, 0);
  const int32_t on = 1;
  ASSERT_EQ(SetSocketOption(client, kSocketLevel, kNonBlockingMode, &on, sizeof on), 0);
  ASSERT_EQ(AddToEventSet(set_, client, kReadable | kWritable, 2), 0);
  EXPECT_THAT(Wait(), IsEmpty()) << "sockets that nobody has used yet are silent";

  ASSERT_EQ(Bind(listener, {.address = htonl(INADDR_LOOPBACK)}), 0);
  ASSERT_EQ(Listen(listener, 1), 0);
  SocketAddress address;
  ASSERT_EQ(GetLocalAddress(listener, &address), 0);
  EXPECT_EQ(Connect(client, address), -kInProgress);
  EXPECT_THAT(Wait(1'000'000),
              UnorderedElementsAre(Event{listener, kReadable, 1}, Event{client, kWritable, 2}));

  const int32_t server = Accept(listener, nullptr);
  ASSERT_EQ(CloseSocket(server), 0);
  ASSERT_EQ(ChangeInEventSet(set_, client, kReadable, 3), 0);
  EXPECT_THAT(Wait(1'000'000), ElementsAre(Event{client, kReadable, 3}));
}

TEST_F(EventSetTest, AnAbortEndsTheCurrentWaitOrTheNext) {
  Event event;
  ASSERT_EQ(AbortEventSet(set_), 0);
  EXPECT_EQ(WaitForEvents(set_, {&event, 1}, -1), -kAborted);
  EXPECT_EQ(WaitForEvents(set_, {&event, 1}, 1'000), 0);

  std::thread waiting([&] { EXPECT_EQ(WaitForEvents(set_, {&event, 1}, -1), -kAborted); });
  EXPECT_TRUE(AwaitSocketWait(set_));
  ASSERT_EQ(AbortEventSet(set_), 0);
  waiting.join();
}

TEST_F(EventSetTest, AnAbortComesBeforeWhatIsReady) {
  const int32_t other = OpenSocket("", kInternet, kDatagram, 0);
  ASSERT_EQ(AddToEventSet(set_, socket_, kWritable, 5), 0);
  ASSERT_EQ(AddToEventSet(set_, other, kReadable, 6), 0);
  Event event;
  ASSERT_EQ(AbortEventSet(set_), 0);
  EXPECT_EQ(WaitForEvents(set_, {&event, 1}, 0), -kAborted);
  EXPECT_THAT(Wait(0, 1), ElementsAre(Event{socket_, kWritable, 5}));
  ASSERT_EQ(AbortSocket(other), 0);
  EXPECT_THAT(Wait(0, 1), ElementsAre(Event{other, kAbortEvent, 6}));
}

TEST(EventSet, ItsCloseEndsTheWaitsAndKeepsAnAbortThatCameBefore) {
  for (int round = 0; round < 220; ++round) {
    const bool abort = round < 200;
    const int32_t set = OpenEventSet("set");
    std::thread waiting([&] {
      Event event;
      EXPECT_EQ(WaitForEvents(set, {&event, 1}, -1), abort ? -kAborted : -kBadDescriptor);
    });
    EXPECT_TRUE(AwaitSocketWait(set));
    if (abort) AbortEventSet(set);
    EXPECT_EQ(CloseSocket(set), 0);
    waiting.join();
  }
}

TEST_F(EventSetTest, ReportsAbortedMembersOnce) {
  ASSERT_EQ(AddToEventSet(set_, socket_, kWritable, 5), 0);
  EXPECT_EQ(AbortSocket(socket_), 0);
  EXPECT_THAT(Wait(), ElementsAre(Event{socket_, kAbortEvent, 5}));
  EXPECT_THAT(Wait(), ElementsAre(Event{socket_, kWritable, 5}));

  EXPECT_EQ(AbortSocket(socket_), 0);
  ASSERT_EQ(RemoveFromEventSet(set_, socket_), 0);
  EXPECT_THAT(Wait(), IsEmpty());
}

TEST_F(EventSetTest, AnAbortForGoodReachesWaitsThatBeginLater) {
  ASSERT_EQ(AbortSocketForGood(socket_), 0);
  uint8_t byte;
  EXPECT_EQ(Receive(socket_, {&byte, 1}, 0), -kAborted);
  EXPECT_EQ(Receive(socket_, {&byte, 1}, 0), -kAborted);
  ASSERT_EQ(AddToEventSet(set_, socket_, kReadable, 5), 0);
  EXPECT_THAT(Wait(), ElementsAre(Event{socket_, kAbortEvent, 5}));
}

TEST_F(EventSetTest, AResolverIdWaitsForAnAnswerOrATime) {
  const int32_t resolver = OpenResolverId("resolver");
  ASSERT_EQ(AddToEventSet(set_, resolver, kReadable, 9), 0);
  const Event answer = {resolver, kResolverEvent, 9};
  const Event timeout = {resolver, kResolverEvent | kResolverTimeout, 9};

  ASSERT_EQ(WatchQuery(resolver, socket_, -1), 0);
  EXPECT_THAT(Wait(), IsEmpty());
  ASSERT_EQ(WatchQuery(resolver, socket_, 0), 0);
  EXPECT_THAT(Wait(1'000'000), ElementsAre(timeout));
  EXPECT_THAT(Wait(), IsEmpty()) << "the time is over once";

  ASSERT_EQ(WatchQuery(resolver, socket_, 30'000), 0);
  EXPECT_THAT(Wait(1'000'000), ElementsAre(timeout));
  ASSERT_EQ(WatchQuery(resolver, socket_, 5'000'000), 0);
  ASSERT_EQ(Send(socket_, kByte, 0, &address_), 1);
  EXPECT_THAT(Wait(1'000'000), ElementsAre(answer));

  EXPECT_EQ(AbortSocket(socket_), 0) << "the resolver id watches it";
  EXPECT_EQ(AbortSocket(resolver), 0);
  EXPECT_THAT(Wait(), ElementsAre(Event{resolver, kAbortEvent, 9}));
  ASSERT_EQ(CloseSocket(socket_), 0);
  EXPECT_THAT(Wait(), IsEmpty());

  EXPECT_EQ(WatchQuery(resolver, socket_, 0), -kBadDescriptor);
  ASSERT_EQ(WatchQuery(resolver, -1, 0), 0);
  EXPECT_THAT(Wait(1'000'000), ElementsAre(timeout));
  ASSERT_EQ(WatchQuery(resolver, -1, 0), 0);
  ASSERT_EQ(WatchQuery(resolver, -1, -1), 0);
  EXPECT_THAT(Wait(10'000), IsEmpty()) << "a time that is over can be taken back";
}

TEST_F(EventSetTest, AResolverIdReportsTheConnectionOfItsQuery) {
  const int32_t listener = OpenSocket("", kInternet, kStream, 0);
  ASSERT_EQ(Bind(listener, {.address = htonl(INADDR_LOOPBACK)}), 0);
  ASSERT_EQ(Listen(listener, 1), 0);
  SocketAddress address;
  ASSERT_EQ(GetLocalAddress(listener, &address), 0);

  const int32_t resolver = OpenResolverId("resolver");
  ASSERT_EQ(AddToEventSet(set_, resolver, kReadable, 0), 0);
  const int32_t query = OpenSocket("", kInternet, kStream, 0);
  const int32_t on = 1;
  ASSERT_EQ(SetSocketOption(query, kSocketLevel, kNonBlockingMode, &on, sizeof on), 0);
  ASSERT_EQ(WatchQuery(resolver, query, -1), 0);
  EXPECT_THAT(Wait(), IsEmpty());
  ASSERT_EQ(Connect(query, address), -kInProgress);
  EXPECT_THAT(Wait(1'000'000), ElementsAre(Event{resolver, kResolverEvent, 0}));
  EXPECT_THAT(Wait(), IsEmpty());
  const int32_t server = Accept(listener, nullptr);
  ASSERT_EQ(Send(server, kByte, 0), 1);
  EXPECT_THAT(Wait(1'000'000), ElementsAre(Event{resolver, kResolverEvent, 0}));
}

// Linux refuses to watch more sockets than the user is allowed to. The caller must get that error.
TEST(EventSets, NoneIsGivenOutThatWouldMissWhatItWaitsFor) {
  std::atomic<int> allowed = 0;
  const auto refuse = [&](const SystemCall&) { return allowed-- > 0 ? 0 : ENOSPC; };
  InterceptCalls({SYS_epoll_ctl}, refuse, [&] {
    EXPECT_EQ(OpenEventSet("set"), -kNoSpace);
    EXPECT_EQ(OpenResolverId("resolver"), -kNoSpace);

    const int32_t query = OpenSocket("", kInternet, kDatagram, 0);
    const int32_t stream = OpenSocket("", kInternet, kStream, 0);
    allowed = 2;
    const int32_t resolver = OpenResolverId("resolver");
    const int32_t set = OpenEventSet("set");
    EXPECT_EQ(WatchQuery(resolver, query, -1), -kNoSpace);
    EXPECT_EQ(AddToEventSet(set, query, kReadable, 0), -kNoSpace);
    ASSERT_EQ(AddToEventSet(set, stream, kReadable, 0), 0) << "it is idle until it listens";
    EXPECT_EQ(Listen(stream, 1), -kNoSpace);
    EXPECT_EQ(GetSocketInfo(-1, {}), 4) << "nothing is left of what has failed";
  });
}

}  // namespace
}  // namespace platform
