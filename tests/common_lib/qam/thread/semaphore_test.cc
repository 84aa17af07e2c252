#include "common_lib/qam/thread/semaphore.h"

#include <gtest/gtest.h>
#include <pthread.h>
#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <string>
#include <thread>

#include "support/eventually.h"

namespace qam::thread {
namespace {

// Returns whether a thread of this process sleeps. The threads of these tests do that in Acquire.
bool IsAsleep(pid_t thread) {
  std::ifstream stat("/proc/self/task/" + std::to_string(thread) + "/stat");
  std::string line;
  std::getline(stat, line);
  return line.find(") S ") != line.npos;
}

TEST(SemaphoreTest, GivesOutItsCountAndNoMore) {
  Semaphore semaphore("KroTest", 2);
  std::atomic<pid_t> id = 0;
  std::atomic<int> acquired = 0;
  std::thread taker([&] {
    id = gettid();
    for (int i = 0; i < 5; ++i) {
      EXPECT_EQ(semaphore.Acquire(), 0);
      ++acquired;
    }
  });
  for (int given = 2; given < 5; ++given) {
    EXPECT_TRUE(Eventually([&] { return acquired >= given && IsAsleep(id); }));
    EXPECT_EQ(acquired, given);
    EXPECT_EQ(semaphore.Release(), 0);
  }
  taker.join();
}

TEST(SemaphoreTest, SignalDoesNotEndTheWait) {
  static std::atomic<int> signals = 0;
  struct sigaction action = {};
  action.sa_handler = [](int) { ++signals; };
  sigaction(SIGUSR1, &action, nullptr);

  Semaphore semaphore("KroTest", 0);
  std::atomic<pid_t> id = 0;
  std::atomic<bool> acquired = false;
  std::thread taker([&] {
    id = gettid();
    EXPECT_EQ(semaphore.Acquire(), 0);
    acquired = true;
  });
  for (int sent = 0; sent < 10; ++sent) {
    EXPECT_TRUE(Eventually([&] { return signals == sent && IsAsleep(id); }));
    pthread_kill(taker.native_handle(), SIGUSR1);
  }
  EXPECT_TRUE(Eventually([&] { return signals == 10 && IsAsleep(id); }));
  EXPECT_FALSE(acquired);
  semaphore.Release();
  taker.join();
}

}  // namespace
}  // namespace qam::thread
