// The client's start and end, and its calls from several threads.
#include <atomic>
#include <filesystem>
#include <future>
#include <thread>

#include "net/dhcp/client_fixture.h"
#include "net/libnet/pool.h"
#include "platform/clock.h"

namespace {

using namespace std::chrono_literals;
using namespace net::dhcp;

using ClientThreadsTest = ClientTest;

ptrdiff_t OpenDescriptors() {
  return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
}

int32_t GetInfo(int32_t interface) {
  KroNetDhcpInfo info;
  return kroNetDhcpGetInfo(interface, &info);
}

TEST_F(ClientThreadsTest, CallsSayWhetherAndWhereItRuns) {
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), base::ErrorCode(0x8041150a));
  EXPECT_EQ(GetInfo(-1), base::ErrorCode(0x8041150a));
  ASSERT_EQ(kroNetDhcpStart(KRO_NET_IF_ETH0, nullptr, nullptr, 0, 0, &parameters_), 0);
  EXPECT_EQ(kroNetDhcpStop(-1), base::ErrorCode(0x80411506));
  EXPECT_EQ(GetInfo(-1), base::ErrorCode(0x80411506));
  EXPECT_EQ(kroNetDhcpGetAutoipInfo(KRO_NET_IF_ETH0, nullptr), base::ErrorCode(0x80411506));
  for (const int32_t other : {-2, int32_t{KRO_NET_IF_WLAN0}, 10}) {
    EXPECT_EQ(kroNetDhcpStop(other), base::ErrorCode(0x8041150b));
    EXPECT_EQ(GetInfo(other), base::ErrorCode(0x8041150b));
  }
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(GetInfo(KRO_NET_IF_ETH0), base::ErrorCode(0x8041150a));
}

TEST_F(ClientThreadsTest, WithoutMemoryAStartFailsAndALaterOneWorks) {
  std::vector<void*> blocks;
  while (void* const block = kroNetMemoryAllocate(256, 0)) blocks.push_back(block);
  const ptrdiff_t descriptors = OpenDescriptors();
  int32_t result;
  while ((result = Start()) == base::ErrorCode(0x80411509)) {
    ASSERT_EQ(OpenDescriptors(), descriptors);
    ASSERT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), base::ErrorCode(0x8041150a));
    kroNetMemoryFree(blocks.back());
    blocks.pop_back();
  }
  ASSERT_EQ(result, 0);
  EXPECT_TRUE(events_.Await("7 0"));
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  for (void* const block : blocks) kroNetMemoryFree(block);
  EXPECT_EQ(net::libnet_pool_get_main().usage().used_bytes, 0);
}

TEST_F(ClientThreadsTest, OnlyTheThreadOfACallbackGetsInformationDuringIt) {
  static std::future<int32_t> other_thread;
  const auto callback = [](void* log, int32_t event, int32_t code) {
    EXPECT_EQ(Info().address, 0x0a070032u) << event;
    if (event == KRO_NET_DHCP_EVENT_STOPPED) {
      other_thread = std::async(std::launch::async, GetInfo, KRO_NET_IF_ETH0);
      EXPECT_EQ(other_thread.wait_for(100ms), std::future_status::timeout);
    }
    EventLog::Note(log, event, code);
  };
  ASSERT_EQ(kroNetDhcpStart(KRO_NET_IF_ETH0, callback, &events_, 0, 0, &parameters_), 0);
  ASSERT_TRUE(events_.Await("7 0"));
  EXPECT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(other_thread.get(), kNotRunning);
}

TEST_F(ClientThreadsTest, StartsAndStopsMayRace) {
  const Wire wireless(Wire::kClient, "wlan0", "ap0");
  ASSERT_EQ(Start(), 0);
  ASSERT_EQ(kroNetDhcpStop(KRO_NET_IF_ETH0), 0);
  const ptrdiff_t descriptors = OpenDescriptors();

  std::atomic<int> running = 0;
  const auto end = std::chrono::steady_clock::now() + 2s;
  const auto start_and_stop = [&](int32_t interface) {
    while (std::chrono::steady_clock::now() < end) {
      const int32_t started = Start(interface);
      EXPECT_THAT(started, testing::AnyOf(0, kAlreadyRunning));
      platform::PassTime(300ms);
      const int32_t stopped = kroNetDhcpStop(interface);
      EXPECT_THAT(stopped, testing::AnyOf(0, 1, kNotRunning, kOtherInterface));
      running += (started == 0) - (stopped >= 0);
    }
  };
  {
    const std::jthread asker([](std::stop_token stop) {
      while (!stop.stop_requested()) {
        EXPECT_THAT(GetInfo(KRO_NET_IF_ETH0), testing::AnyOf(0, kNotRunning, kOtherInterface));
        std::this_thread::sleep_for(50us);
      }
    });
    const std::jthread threads[] = {std::jthread(start_and_stop, KRO_NET_IF_ETH0),
                                    std::jthread(start_and_stop, KRO_NET_IF_ETH0),
                                    std::jthread(start_and_stop, KRO_NET_IF_WLAN0)};
  }
  EXPECT_EQ(running, 0);
  EXPECT_EQ(OpenDescriptors(), descriptors);
  EXPECT_EQ(net::libnet_pool_get_main().usage().used_bytes, 0);
}

}  // namespace
