#include <thread>

#include "net/libnet/epoll.h"
#include "net/libnet/guard.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/pool.h"
#include "net/libnet/random.h"
#include "net/libnet/socket.h"
#include "net/libnet/started.h"
#include "net/libnet/sync.h"
#include "net/libnet/thread.h"

namespace {

TEST(SocketLayerStart, RefusesCallsBeforeAndKeepsEverythingAfter) {
  uint32_t number;
  for (int32_t result : {kroNetPoolCreate("p", 4096, 0), kroNetSocket("s", 2, 1, 0),
                         kroNetEpollCreate("e", 0), kroNetGetRandom(&number)}) {
    EXPECT_EQ(Code(result), 0x804101c8);
  }
  EXPECT_EQ(*kroNetErrnoLoc(), 200);

  const TestDevice device;
  ASSERT_EQ(kroNetInit(), 0);
  EXPECT_EQ(kroNetPoolCreate("p", 4096, 0), 3000);
  EXPECT_EQ(kroNetTerm(), 0);
  EXPECT_EQ(kroNetInit(), 0);
  EXPECT_EQ(kroNetPoolCreate("p", 4096, 0), 3001);
}

using SocketLayer = StartedTest;

TEST_F(SocketLayer, KeepsTheLastFailureOfEachThread) {
  EXPECT_EQ(Code(kroNetSocket("s", 28, 1, 0)), 0x8041012f);
  std::thread([] {
    EXPECT_EQ(*kroNetErrnoLoc(), 0);
    EXPECT_STREQ(kroNetGetIfName(-1), "");
    EXPECT_STREQ(kroNetGetIfName(10), "");
    EXPECT_EQ(*kroNetErrnoLoc(), 22);
    net::libnet_make_errno(base::ErrorCode(0x8002000b));
    EXPECT_EQ(*kroNetErrnoLoc(), 205) << "the code of another library";
  }).join();
  EXPECT_GT(kroNetGetNameToIndex(KRO_NET_IF_LO0), 0);
  EXPECT_EQ(*kroNetErrnoLoc(), 47) << "a success leaves it alone";
}

TEST_F(SocketLayer, SyncsGatherBitsAndTimeOut) {
  KroNetSync sync;
  ASSERT_EQ(kroNetSyncCreate(&sync, 1, "s"), 0);
  EXPECT_EQ(kroNetSyncSignal(&sync, 4), 0);
  int32_t timeout = 1000;
  EXPECT_EQ(kroNetSyncWait(&sync, &timeout), 5);
  EXPECT_EQ(timeout, 1000);
  EXPECT_EQ(kroNetSyncWait(&sync, &timeout), 0);
  EXPECT_EQ(timeout, -1);
  EXPECT_EQ(kroNetSyncGet(2), nullptr);
}

TEST_F(SocketLayer, ThreadsExcludeEachOtherByASync) {
  int count = 0;
  KroNetThreadParam work = {[](void* shared) {
                              for (int i = 0; i < 5000; ++i) {
                                base::Lock hold(*kroNetSyncGet(0));
                                ++*static_cast<int*>(shared);
                              }
                            },
                            &count};
  pthread_t threads[4];
  for (pthread_t& thread : threads) ASSERT_EQ(kroNetThreadCreate(&thread, &work, "counter"), 0);
  for (pthread_t thread : threads) EXPECT_EQ(kroNetThreadJoin(thread), 0);
  EXPECT_EQ(count, 20000);
}

}  // namespace
