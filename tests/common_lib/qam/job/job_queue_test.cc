#include "common_lib/qam/job/job_queue.h"

#include <gmock/gmock.h>

#include <functional>
#include <thread>
#include <utility>

#include "common_lib/qam/thread/semaphore.h"
#include "support/output.h"

namespace qam::job {
namespace {

using common::SharedPtr;
using testing::ElementsAre;

class TestItem : public JobItem {
 public:
  TestItem(const char* name, std::function<int32_t()> run, std::function<void(int32_t)> finish)
      : JobItem(name), run_(std::move(run)), finish_(std::move(finish)) {}
  int32_t Run() override { return run_(); }
  void Finish(int32_t result) override { finish_(result); }

 private:
  const std::function<int32_t()> run_;
  const std::function<void(int32_t)> finish_;
};

class JobQueueTest : public testing::Test {
 protected:
  // Makes an item whose Run waits until `may_end_` is released and then returns 7.
  SharedPtr<JobItem> MakeItem(std::string name) {
    return std::make_shared<TestItem>(
        name.c_str(),
        [this] {
          may_end_.Acquire();
          return 7;
        },
        [this, name](int32_t result) {
          EXPECT_EQ(std::this_thread::get_id(), test_thread_);
          finished_.push_back(name + std::to_string(result));
        });
  }

  const std::thread::id test_thread_ = std::this_thread::get_id();
  thread::Semaphore may_end_{"", 0};
  std::vector<std::string> finished_;  // names with their results
};

TEST_F(JobQueueTest, ItemsGoThroughInOrder) {
  JobQueue queue("q", nullptr);
  const SharedPtr<JobItem> a = MakeItem("a");
  EXPECT_EQ(queue.Enqueue(a), 0);
  EXPECT_EQ(queue.Enqueue(MakeItem("b")), 0);
  EXPECT_EQ(queue.Enqueue(MakeItem("c")), 0);
  EXPECT_EQ(queue.Enqueue(a), base::ErrorCode(0x80af0901));
  const auto dump = [&] { queue.DumpInfo(); };
  EXPECT_EQ(CapturedOutput(dump),
            "queue [q]:\n  item [a] : status=w\n  item [b] : status=w\n  item [c] : status=w\n");

  queue.Check();
  queue.Check();
  EXPECT_EQ(CapturedOutput(dump),
            "queue [q]:\n  item [a] : status=r\n  item [b] : status=w\n  item [c] : status=w\n");

  may_end_.Release();
  while (queue.NumItems() == 3) queue.Check();
  EXPECT_THAT(finished_, ElementsAre("a7"));
  EXPECT_EQ(CapturedOutput(dump), "queue [q]:\n  item [b] : status=r\n  item [c] : status=w\n");

  // Both items are cancelled. "b" runs already, so it has its own result. "c" still waits and never
  // runs.
  queue.CancelAllItems();
  may_end_.Release();
  queue.WaitEmpty();
  EXPECT_THAT(finished_, ElementsAre("a7", "b7", "c0"));
  EXPECT_EQ(queue.Enqueue(a), base::ErrorCode(0x80af0901));
}

TEST_F(JobQueueTest, WithoutWorkersNothingIsTaken) {
  const JobQueue::Option option = {.thread_count = 0};
  JobQueue queue("q", &option);
  EXPECT_EQ(queue.Enqueue(MakeItem("a")), base::ErrorCode(0x80af0902));
  EXPECT_EQ(queue.Enqueue(nullptr), base::ErrorCode(0x80af0901));
  EXPECT_EQ(queue.NumItems(), 0);
}

TEST_F(JobQueueTest, FinishMayUseTheQueue) {
  const JobQueue::Option option = {.thread_count = 2};
  JobQueue queue("q", &option);
  const auto enqueue_next = [&](int32_t) {
    finished_.push_back("first");
    EXPECT_EQ(queue.Enqueue(MakeItem("next")), 0);
    EXPECT_EQ(queue.Enqueue(MakeItem("last")), 0);
    queue.Check();
    EXPECT_EQ(queue.Enqueue(MakeItem("late")), 0);
  };
  const auto first = std::make_shared<TestItem>(
      "first", [] { return 0; }, enqueue_next);
  queue.Enqueue(first);
  queue.Enqueue(MakeItem("second"));
  queue.CancelAllItems();

  queue.Check();
  EXPECT_THAT(finished_, ElementsAre("first", "second0"));
  EXPECT_EQ(CapturedOutput([&] { queue.DumpInfo(); }),
            "queue [q]:\n  item [next] : status=r\n  item [last] : status=r\n"
            "  item [late] : status=w\n");
  for (int i = 0; i < 3; ++i) may_end_.Release();
}

TEST_F(JobQueueTest, AQueueFinishesItsItemsBeforeItGoes) {
  std::atomic<int> runs = 0;
  int finishes = 0;
  {
    const JobQueue::Option option = {.thread_count = 2};
    JobQueue queue("q", &option);
    for (int i = 0; i < 50; ++i) {
      queue.Enqueue(std::make_shared<TestItem>(
          "item", [&] { return ++runs; }, [&](int32_t) { ++finishes; }));
    }
  }
  EXPECT_EQ(runs, 50);
  EXPECT_EQ(finishes, 50);
}

TEST_F(JobQueueTest, ItemsFromManyThreadsAreDestroyedOnce) {
  constexpr int kThreads = 4;
  constexpr int kItems = 2500;
  std::vector<std::atomic<int>> destroyed(kThreads * kItems);
  struct Item : TestItem {
    explicit Item(std::atomic<int>& count)
        : TestItem(
              "", [] { return 0; }, [](int32_t) {}),
          destroyed(count) {}
    ~Item() override { ++destroyed; }
    std::atomic<int>& destroyed;
  };
  {
    const JobQueue::Option option = {.thread_count = 3};
    JobQueue queue("q", &option);
    std::atomic<int> at_work = kThreads;
    std::vector<std::thread> threads;
    for (int i = 0; i < kThreads; ++i) {
      threads.emplace_back([&, i] {
        for (int k = 0; k < kItems; ++k) {
          // This thread drops its pointer while the queue and a worker still have theirs.
          const SharedPtr<JobItem> item = std::make_shared<Item>(destroyed[i * kItems + k]);
          EXPECT_EQ(queue.Enqueue(item), 0);
        }
        --at_work;
      });
    }
    while (at_work > 0 || queue.NumItems() > 0) JobQueue::CheckAllQueues();
    for (std::thread& thread : threads) thread.join();
  }
  EXPECT_THAT(destroyed, testing::Each(testing::Eq(1)));
}

TEST_F(JobQueueTest, TheDefaultQueueIsNotCounted) {
  EXPECT_EQ(JobQueue::NumQueues(), 0);
  JobQueue::Init(nullptr);
  JobQueue queue("q", nullptr);
  EXPECT_EQ(JobQueue::NumQueues(), 1);
  EXPECT_EQ(CapturedOutput(JobQueue::DumpInfoAllQueues),
            "----\nqueue [KroQamJobDefault]:\nqueue [q]:\n----\n");

  JobQueue::default_queue.load()->Enqueue(MakeItem("a"));
  may_end_.Release();
  EXPECT_EQ(JobQueue::Exit(), 0);
  EXPECT_THAT(finished_, ElementsAre("a7"));
  EXPECT_EQ(JobQueue::default_queue, nullptr);
  EXPECT_EQ(JobQueue::NumQueues(), 1);
}

}  // namespace
}  // namespace qam::job
