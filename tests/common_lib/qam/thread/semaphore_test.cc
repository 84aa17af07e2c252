#include "common_lib/qam/thread/semaphore.h"

#include <gtest/gtest.h>
#include <pthread.h>
#include <signal.h>

#include <atomic>
#include <chrono>
#include <thread>

namespace qam::thread {
namespace {

TEST(SemaphoreTest, GivesOutItsCountAndNoMore) {
  Semaphore semaphore("KroTest", 2);
  std::atomic<int> acquired{0};
  std::thread taker([&] {
    for (int i = 0; i < 5; ++i) {
      EXPECT_EQ(semaphore.Acquire(), 0);
      ++acquired;
    }
  });
  for (int given = 2; given < 5; ++given) {
    while (acquired < given) std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(acquired, given);
    EXPECT_EQ(semaphore.Release(), 0);
  }
  taker.join();
}

TEST(SemaphoreTest, SignalDoesNotEndTheWait) {
  struct sigaction action = {};
  action.sa_handler = [](int) {};
  sigaction(SIGUSR1, &action, nullptr);

  Semaphore semaphore("KroTest", 0);
  std::atomic<bool> acquired{false};
  std::thread taker([&] {
    EXPECT_EQ(semaphore.Acquire(), 0);
    acquired = true;
  });
  for (int i = 0; i < 10; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    pthread_kill(taker.native_handle(), SIGUSR1);
  }
  EXPECT_FALSE(acquired);
  semaphore.Release();
  taker.join();
}

}  // namespace
}  // namespace qam::thread
