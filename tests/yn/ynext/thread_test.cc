// Tests of threads, conditions, handles and the two queues.
#include <future>
#include <latch>

#include "support/code.h"
#include "support/eventually.h"
#include "support/inbox.h"
#include "yn/ynext/handle/handle.h"
#include "yn/ynext/minute.h"
#include "yn/ynext/test_allocator.h"
#include "yn/ynext/thread/event_queue.h"
#include "yn/ynext/thread/mutex.h"
#include "yn/ynext/thread/work_queue.h"

namespace kro::yn {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

TEST(Thread, RunsAgainAfterAJoin) {
  struct Counter : Thread {
    int32_t ThreadMain() override { return ++runs; }
    int32_t runs = 0;
  } thread;
  ASSERT_EQ(thread.Init("a name that is longer than thirty-one characters", 700, 16384, 0), 0);
  EXPECT_EQ(Code(thread.Init("again", 0, 0, 0)), 0x80559e03);
  EXPECT_EQ(Code(thread.GetResult()), 0x80559e00);
  for (const int32_t expected : {1, 2}) {
    int32_t result;
    ASSERT_EQ(thread.Start(), 0);
    ASSERT_EQ(thread.Join(&result), 0);
    EXPECT_EQ(result, expected);
  }
}

TEST(Cond, GivesTheMutexBackUntilASignalOrItsTime) {
  Mutex mutex;
  Cond condition;
  ASSERT_EQ(mutex.Init("test", 0), 0);
  ASSERT_EQ(condition.Init("test", &mutex), 0);
  Inbox<uint32_t> results;
  std::jthread waiter([&] {
    base::Lock hold(mutex);
    results.Put(condition.Wait(kMinute));
    results.Put(condition.Wait(0));
  });
  ASSERT_TRUE(AwaitTimedWait(1s));
  platform::PassTime(1min);
  EXPECT_THAT(results.Next(1), ElementsAre(0x8055800b));
  {
    base::Lock hold(mutex);
    condition.Signal();
  }
  EXPECT_THAT(results.Next(1), ElementsAre(0));
}

class HandleTest : public testing::Test {
 protected:
  HandleTest() { handle_.Init(); }
  int32_t Call(auto operation) {
    return CallCancelable(
        &handle_, [this] { ++aborts_; }, operation);
  }

  Handle handle_;
  int aborts_ = 0;
};

TEST_F(HandleTest, ACancellationReplacesTheResultAndStays) {
  EXPECT_EQ(Call([] { return 5; }), 5);
  EXPECT_EQ(Call([&] {
              EXPECT_EQ(Code(Call([] { return 0; })), 0x80559e0f);
              handle_.Cancel(-3);
              return 0;
            }),
            -3);
  handle_.Cancel(-4);
  EXPECT_EQ(aborts_, 1);
  EXPECT_EQ(Call([] { return ADD_FAILURE(), 0; }), -4);
}

TEST_F(HandleTest, ACancellationUnderALockIsKeptButNotDelivered) {
  EXPECT_EQ(Call([&] {
              handle_.LockCancel();
              handle_.Cancel(-3);
              EXPECT_EQ(handle_.CheckCancel(), 0);
              handle_.UnlockCancel();
              return 0;
            }),
            -3);
  EXPECT_EQ(aborts_, 0);
}

TEST_F(HandleTest, AnExceptionLeavesItFree) {
  EXPECT_THROW(Call([]() -> int32_t { throw std::bad_alloc(); }), std::bad_alloc);
  EXPECT_EQ(Call([] { return 0; }), 0);
}

TEST_F(HandleTest, ACancellationFromAnotherThreadMeetsOneScopeAtMost) {
  std::jthread canceller([&] { handle_.Cancel(-3); });
  while (Call([] { return 0; }) == 0) continue;
  EXPECT_LE(aborts_, 1);
}

class Item : public WorkItem {
 public:
  struct Steps {
    std::function<int32_t()> run = [] { return 0; };
    std::function<void(int32_t)> finish = [](int32_t) {};
    std::function<void()> abort = [] {};
  };
  explicit Item(Steps steps) : WorkItem("test"), steps_(std::move(steps)) {}

 private:
  int32_t Run() override { return steps_.run(); }
  void Finish(int32_t result) override { steps_.finish(result); }
  void Cancel(int32_t error) override {
    if (GetStatus() == WORK_ITEM_STATUS_RUNNING) steps_.abort();
    WorkItem::Cancel(error);
  }

  const Steps steps_;
};

class WorkQueueTest : public testing::Test {
 protected:
  WorkQueueTest() {
    EXPECT_EQ(Code(queue_.Start()), 0x80559e04);
    queue_.Init("test", 0, 0, 0);
    EXPECT_EQ(queue_.Start(), 0);
  }

  uint32_t Enqueue(int32_t id, Item::Steps steps) {
    Item* item = new (allocator_) Item(std::move(steps));
    const int32_t result = queue_.Enqueue(id, item);
    if (result < 0) delete item;
    return result;
  }
  // Queues an item whose Run returns its id.
  uint32_t Enqueue(int32_t id) {
    return Enqueue(id, {.run = [id] { return id; },
                        .finish = [this](int32_t result) { results_.Put(result); }});
  }
  // Queues item 0, which runs until it is cancelled.
  void OccupyWorker() {
    Enqueue(0, {.run = [this] { return running_.count_down(), aborted_.wait(), 0; },
                .abort = [this] { aborted_.count_down(); }});
    running_.wait();
  }

  TestAllocator allocator_;
  Inbox<uint32_t> results_;
  std::latch running_{1};
  std::latch aborted_{1};
  WorkQueue queue_;
};

TEST_F(WorkQueueTest, ItemsRunInOrderButForThoseThatAreCancelled) {
  OccupyWorker();
  for (const int32_t id : {1, 2, 3}) ASSERT_EQ(Enqueue(id), 0u);
  EXPECT_EQ(Enqueue(0), 0x80559e05);
  EXPECT_EQ(Enqueue(2), 0x80559e05);
  EXPECT_EQ(queue_.Cancel(3, 33), 0);
  EXPECT_THAT(results_.Rest(), ElementsAre(33));
  EXPECT_EQ(Code(queue_.Cancel(3, 33)), 0x80559e08);
  ASSERT_EQ(Enqueue(4), 0u);
  EXPECT_EQ(queue_.Cancel(0, -1), 0);
  EXPECT_THAT(results_.Next(3), ElementsAre(1, 2, 4));
}

TEST_F(WorkQueueTest, PendingItemsWaitThroughAStopForTheNextStart) {
  OccupyWorker();
  Enqueue(1);
  std::thread stopper([&] { EXPECT_EQ(queue_.Stop(), 0); });
  EXPECT_TRUE(Eventually([&] { return !queue_.IsRunning(); }));
  EXPECT_EQ(Enqueue(2), 0x80559e07);
  queue_.Cancel(0, -1);
  stopper.join();
  EXPECT_THAT(results_.Rest(), ElementsAre());
  ASSERT_EQ(queue_.Start(), 0);
  EXPECT_THAT(results_.Next(1), ElementsAre(1));
}

TEST_F(WorkQueueTest, TheEndRefusesWhatAFinishQueues) {
  OccupyWorker();
  Enqueue(1, {.finish = [this](int32_t result) {
            results_.Put(result);
            results_.Put(Enqueue(2));
          }});
  queue_.Destroy();
  EXPECT_THAT(results_.Rest(), ElementsAre(0x80559e00, 0x80559e07));
}

TEST_F(WorkQueueTest, EveryAcceptedItemIsFinishedOnce) {
  constexpr int kItems = 10'000;
  std::vector<std::atomic<int>> owed(2 * kItems);
  const std::function<void(int32_t)> add = [&](int32_t id) {
    const auto finish = [&, id](int32_t) {
      --owed[id];
      if (id < kItems && id % 5 == 0) add(id + kItems);
    };
    if (Enqueue(id, {.finish = finish}) == 0) ++owed[id];
  };
  {
    std::vector<std::jthread> threads;
    for (int first = 0; first < 4; ++first) {
      threads.emplace_back([&, first] {
        for (int id = first; id < kItems; id += 4) {
          add(id);
          if (id % 3 == 0) queue_.Cancel(id, -1);
        }
      });
    }
  }
  queue_.Destroy();
  EXPECT_EQ(std::count(owed.begin(), owed.end(), 0), 2 * kItems);
}

class EventQueueTest : public testing::Test {
 protected:
  EventQueueTest() { EXPECT_EQ(queue_.Init("test", sizeof(uint32_t), 2), 0); }

  uint32_t Put(uint32_t record, uint32_t timeout = 0) {
    return queue_.Enqueue(&record, sizeof(record), timeout);
  }
  // Takes a record, and returns it or the failure.
  uint32_t Get(uint32_t timeout = 0) {
    uint32_t record;
    const int32_t result = queue_.Dequeue(&record, sizeof(record), timeout);
    return result < 0 ? result : record;
  }
  // Returns the result of `call()`, which waits until `release()` has been called.
  static uint32_t Blocked(auto call, auto release) {
    auto result = std::async(std::launch::async, call);
    EXPECT_TRUE(AwaitTimedWait(1s));
    release();
    return result.get();
  }

  TestAllocator allocator_;
  EventQueue queue_{&allocator_};
};

TEST_F(EventQueueTest, AFullOneBlocksUntilThereIsRoomOrTimeIsOver) {
  Put(1), Put(2);
  EXPECT_EQ(Blocked([&] { return Put(3, kMinute); }, [] { platform::PassTime(1min); }), 0x8055800b);
  EXPECT_EQ(Blocked([&] { return Put(4, kMinute); }, [&] { EXPECT_EQ(Get(), 1u); }), 0u);
  EXPECT_EQ(Get(), 2u);
  EXPECT_EQ(Get(), 4u);
  EXPECT_EQ(Code(queue_.Enqueue("abc", 3, 0)), 0x80559e11);
}

TEST_F(EventQueueTest, AnAbortHoldsForItsSideUntilItIsCleared) {
  EXPECT_EQ(Blocked([&] { return Get(kMinute); }, [&] { queue_.Abort(2); }), 0x80559e14);
  Put(1), Put(2);
  EXPECT_EQ(Get(), 0x80559e14);
  EXPECT_EQ(Blocked([&] { return Put(3, kMinute); }, [&] { queue_.Abort(1); }), 0x80559e14);
  uint32_t record;
  EXPECT_EQ(queue_.TryDequeue(&record, sizeof(record)), 0);
  queue_.ClearAbort(2);
  EXPECT_EQ(Get(), 2u);
  EXPECT_EQ(Put(3), 0x80559e14);
  EXPECT_EQ(Code(queue_.TryDequeue(&record, sizeof(record))), 0x80559e16);
}

TEST_F(EventQueueTest, ManyThreadsLoseNoRecordAndNoWakeUp) {
  std::atomic<uint32_t> sum = 0;
  {
    std::vector<std::jthread> threads;
    for (int pair = 0; pair < 3; ++pair) {
      threads.emplace_back([&] {
        for (uint32_t i = 1; i <= 300; ++i) Put(i);
      });
      threads.emplace_back([&] {
        for (uint32_t i = 1; i <= 300; ++i) sum += Get();
      });
    }
  }
  EXPECT_EQ(sum, 3u * 300 * 301 / 2);
}

}  // namespace
}  // namespace kro::yn
