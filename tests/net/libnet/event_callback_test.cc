/*
 * Posts interface events and checks which thread's callback gets them, and when. A thread creates
 * a callback for an interface, and its own wait then runs the callback with the events that are
 * pending. Most tests use Gather, which collects the events in a word on the waiter's stack, so
 * that Wait can return them. Other callbacks keep events pending, post new ones or destroy
 * themselves.
 */
#include "net/libnet/event_callback.h"

#include <future>
#include <latch>
#include <thread>
#include <vector>

#include "lab/network_lab.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/started.h"
#include "support/descriptor_shortage.h"

namespace {

using namespace platform;

// For waits whose event comes from another thread or from the kernel. A wait for events that are
// already posted uses 0.
constexpr int32_t kLong = 30'000'000;

// The tests post the events themselves, so the lab's cables stay down.
class EventCallbacks : public StartedTest {
 protected:
  static void Post(int32_t interface, uint64_t events, int32_t error = 0) {
    PostInterfaceEvents(kroNetGetNameToIndex(interface), events, error);
  }

  // Adds the events to the word that was passed to the wait.
  static uint64_t Gather(int32_t, uint64_t events, void*, void* gathered) {
    *static_cast<uint64_t*>(gathered) |= events;
    // The result of a callback is the set of events that stay pending, so 0 marks all of them as
    // handled.
    return 0;
  }

  // Returns 0 if no callback ran, whether the wait timed out or failed.
  static uint64_t Wait(int32_t timeout) {
    uint64_t gathered = 0;
    kroNetEventCallbackWaitCB(timeout, &gathered, 0);
    return gathered;
  }
};

TEST_F(EventCallbacks, BelongToTheirThread) {
  // A thread without a callback can't wait.
  EXPECT_EQ(Code(kroNetEventCallbackWaitCB(0, nullptr, 0)), 0x80410102);
  ASSERT_EQ(kroNetEventCallbackCreate(1, Gather, nullptr, 0), 0);
  EXPECT_EQ(Code(kroNetEventCallbackCreate(1, Gather, nullptr, 0)), 0x80410111);

  // Holds back the attempt at a fifth callback until the three other threads have theirs. With
  // that of the test's own thread, four then exist.
  std::latch created(3);
  std::vector<std::future<uint64_t>> others;
  for (int i = 0; i < 3; ++i) {
    others.push_back(std::async(std::launch::async, [&created] {
      EXPECT_EQ(kroNetEventCallbackCreate(1, Gather, nullptr, 0), 0);
      created.count_down();
      const uint64_t events = Wait(kLong);
      EXPECT_EQ(kroNetEventCallbackDestroy(1, 0), 0);
      return events;
    }));
  }
  created.wait();
  std::thread([] {
    EXPECT_EQ(Code(kroNetEventCallbackCreate(1, Gather, nullptr, 0)), 0x80410111) << "the fifth";
    // The callbacks of the other threads are no use to this one: it has none to destroy.
    EXPECT_EQ(Code(kroNetEventCallbackDestroy(1, 0)), 0x80410116);
  }).join();

  // One post reaches the callbacks of all four threads. It doesn't matter whether the others wait
  // already, because events stay pending until their thread takes them.
  Post(1, kInterfaceError, 77);
  for (auto& other : others) EXPECT_EQ(other.get(), kInterfaceError);
  EXPECT_EQ(Wait(0), kInterfaceError) << "nobody has taken this thread's";
  int32_t error = 0;
  EXPECT_EQ(kroNetEventCallbackGetError(1, &error, 0), 0);
  EXPECT_EQ(error, 77);
  // Nothing is pending any more, so Gather isn't called and never touches the null argument. A
  // timeout of 0 then gives an error, but one that runs out gives 0.
  EXPECT_EQ(Code(kroNetEventCallbackWaitCB(0, nullptr, 0)), 0x804101a4);
  EXPECT_EQ(kroNetEventCallbackWaitCB(1000, nullptr, 0), 0);
}

TEST_F(EventCallbacks, KeepWhatStaysPendingAndWhatComesMeanwhile) {
  const KroNetEventCallback keep_up = [](int32_t, uint64_t events, void*, void* gathered) {
    // Posts from within the callback, while its events are being delivered. The new event must be
    // neither lost nor delivered in this round.
    if ((events & kInterfaceDown) != 0) Post(1, kEthernetLinkEvent);
    Gather(1, events, nullptr, gathered);
    // Only kInterfaceUp stays pending. The second wait therefore finds it together with the event
    // posted meanwhile, but no longer kInterfaceDown.
    return events & kInterfaceUp;
  };
  ASSERT_EQ(kroNetEventCallbackCreate(1, keep_up, nullptr, 0), 0);
  Post(1, kInterfaceUp | kInterfaceDown);
  EXPECT_EQ(Wait(0), kInterfaceUp | kInterfaceDown);
  EXPECT_EQ(Wait(0), kInterfaceUp | kEthernetLinkEvent);
}

TEST_F(EventCallbacks, MayDestroyThemselves) {
  const KroNetEventCallback leave = [](int32_t interface, uint64_t events, void*, void*) {
    EXPECT_EQ(kroNetEventCallbackDestroy(interface, 0), 0);
    // These events can't stay pending, as their callback is gone. The next wait fails like that of
    // a thread which never had one.
    return events;
  };
  ASSERT_EQ(kroNetEventCallbackCreate(1, leave, nullptr, 0), 0);
  Post(1, kInterfaceUp);
  EXPECT_EQ(kroNetEventCallbackWaitCB(0, nullptr, 0), 0);
  EXPECT_EQ(Code(kroNetEventCallbackWaitCB(0, nullptr, 0)), 0x80410102);
}

TEST_F(EventCallbacks, FollowAnInterfaceThatComesLater) {
  // The interface doesn't exist yet, which is no error.
  ASSERT_EQ(kroNetEventCallbackCreate(KRO_NET_IF_ETH1, Gather, nullptr, 0), 0);
  ASSERT_EQ(kroNetEventCallbackCreate(KRO_NET_IF_ALL, Gather, nullptr, 0), 0);
  // The second round shows that the callback survives the end of the interface and follows a new
  // one of the same name.
  for (int round = 0; round < 2; ++round) {
    lab::Run("ip link add eth1 type veth peer name far netns world");
    EXPECT_EQ(Wait(kLong), kInterfaceAppeared);
    Post(KRO_NET_IF_ETH1, kInterfaceUp);
    EXPECT_EQ(Wait(0), kInterfaceUp);
    lab::Run("ip link delete eth1");
    EXPECT_EQ(Wait(kLong), kInterfaceGone);
  }
}

// If there is no descriptor for the question, an existing interface must not be treated as one that
// has disappeared, and one that has appeared is watched later.
TEST_F(EventCallbacks, OutliveAShortageOfDescriptors) {
  ASSERT_EQ(kroNetEventCallbackCreate(KRO_NET_IF_ETH0, Gather, nullptr, 0), 0);
  ASSERT_EQ(kroNetEventCallbackCreate(KRO_NET_IF_ETH1, Gather, nullptr, 0), 0);
  lab::Run("ip link add eth1 type veth peer name far netns world");
  ASSERT_EQ(kroNetEventCallbackCreate(KRO_NET_IF_ALL, Gather, nullptr, 0), 0);
  PostInterfaceEvents(kAllInterfaces, kInterfaceAppeared);

  {
    // Lasts until the end of the block, so the wait after it has descriptors again.
    const DescriptorShortage shortage;
    EXPECT_EQ(Code(kroNetEventCallbackCreate(KRO_NET_IF_WLAN0, Gather, nullptr, 0)), 0x80410137);
    // Gather returns 0 here as well, yet the event comes once more in the next wait.
    EXPECT_EQ(Wait(0), kInterfaceAppeared);
  }
  EXPECT_EQ(Wait(0), kInterfaceAppeared) << "it stays pending until all are followed";
  for (const int32_t interface : {KRO_NET_IF_ETH0, KRO_NET_IF_ETH1}) {
    // An answer from eth0 shows that it wasn't given up, one from eth1 that it was found in the
    // end.
    Post(interface, kInterfaceUp);
    EXPECT_EQ(Wait(0), kInterfaceUp) << interface;
  }
}

}  // namespace
