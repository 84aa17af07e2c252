// The engine's start, its queries and its job thread.
#include <gmock/gmock.h>

#include <thread>

#include "dreb/base/base_fixture.h"
#include "dreb/engine/dreb.h"
#include "dreb/engine/jobs/job_manager.h"
#include "dreb/engine/tasks/task_manager.h"
#include "net/libnet/library.h"
#include "support/eventually.h"
#include "support/inbox.h"
#include "support/output.h"
#include "support/stored_task.h"

namespace oru {
namespace {

using testing::ElementsAre;

constexpr char kContent[] = "XX0000-KXTA00001_00-0000000000000001";
constexpr auto kAll = KRO_DREB_TASK_SUB_TYPE_NONE;
constexpr auto kUpdate = KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE;
constexpr auto kPatch = KRO_DREB_TASK_SUB_TYPE_PATCH;

class EngineTest : public DeviceTest {
 protected:
  EngineTest() { kroNetInit(); }
  // The engine ends before the network library does. Both calls also run after tests that have
  // already ended one of them.
  ~EngineTest() override {
    kroDrebTerm();
    kroNetTerm();
  }

  static uint32_t Start() {
    const KroDrebInitParam param = {};
    return kroDrebInit(&param);
  }

  void Store(int32_t id, StoredTask task, const StoredTask& changes = {}) {
    for (const auto& [key, value] : changes) task[key] = value;
    WriteStoredTask(device_, id, task);
  }

  // Gives the listed IDs, or the error code as the only element. Codes are unsigned and so
  // positive in 64 bits, which tells them from negative IDs such as -2. The results have room for
  // at least one entry, so that a count of 0 still passes a usable pointer.
  static std::vector<int64_t> List(int32_t sub_type, uint32_t offset = 0, uint32_t count = 8,
                                   KroDrebTaskSortOrder order = KRO_DREB_TASK_SORT_ASCENDING) {
    std::vector<KroDrebQueryTaskResult> results(std::max(count, 1u));
    uint32_t listed;
    const int32_t result = kroDrebDownloadQueryTask(offset, count, KroDrebTaskSubType{sub_type},
                                                    order, {}, &listed, results.data());
    if (result < 0) return {Code(result)};
    std::vector<int64_t> ids;
    for (uint32_t i = 0; i < listed; ++i) ids.push_back(results[i].task_id);
    return ids;
  }
  static int64_t Number(int32_t task, int32_t id, uint32_t index = 0) {
    int64_t value = -1;
    const int32_t result =
        kroDrebGetTaskInfoValueIntIndex(task, index, KroDrebTaskInfoValueId{id}, &value);
    EXPECT_TRUE(result == 0 || value == -1);
    return result < 0 ? uint32_t{Code(result)} : value;
  }
  static int64_t Find(const std::string& content, KroDrebTaskSubType sub_type = kPatch) {
    int32_t id;
    const int32_t result = kroDrebDownloadFindTaskByContentId(content.c_str(), sub_type, &id);
    return result < 0 ? int64_t{Code(result)} : id;
  }
};

TEST_F(EngineTest, StartsOnceAndChecksArgumentsFirst) {
  EXPECT_THAT(List(kAll), ElementsAre(0x80990002));
  // A count of 129 and the sub-type 13 are rejected as arguments even before the start, while a
  // valid query learns that the engine isn't running. The value 4 below is likewise rejected
  // before the missing task 1 is noticed.
  EXPECT_THAT(List(kAll, 0, 129), ElementsAre(0x80990004));
  EXPECT_THAT(List(13), ElementsAre(0x80990004));
  EXPECT_EQ(Number(1, 3), 0x80990002);
  EXPECT_EQ(CapturedOutput([] { Start(); }), "BD Copy : 0x0\n")
      << "a read-only disk without tasks is normal";
  EXPECT_EQ(Start(), 0x80990001);
  EXPECT_THAT(List(kAll), ElementsAre());
  EXPECT_EQ(Number(1, 3), 0x80990019);
  EXPECT_EQ(Number(1, 4), 0x80990004);

  EXPECT_EQ(kroDrebTerm(), 0);
  platform::Unmount("/user", 0);
  platform::Mount("/user", "/dev/da0x13.crypt", 0);
  EXPECT_EQ(Start(), 0u);
  for (const char* folder : {"task", "trash", "history/download", "history/upload"}) {
    EXPECT_TRUE(is_directory(device_.user_partition() / "dreb" / folder)) << folder;
  }
}

TEST_F(EngineTest, ListsItsDownloadsInTheOrderOfTheirIds) {
  Store(0x30, StoredSystemUpdate(1));
  Store(0x1f, StoredPatch(kContent, "01.05"));
  // This system update carries the content ID of the patch 0x1f, so Find has to compare the
  // sub-type too.
  Store(0x02, StoredSystemUpdate(1), {{key::kContentId, kContent}});
  Store(0x04, {{key::kType, 2}, {key::kSubType, 1}});
  kroNetTerm();  // without it, HTTP can't start; the queries don't need that
  ASSERT_EQ(Start(), 0u);
  EXPECT_THAT(List(kAll), ElementsAre(0x02, 0x1f, 0x30));
  EXPECT_THAT(List(kUpdate), ElementsAre(0x02, 0x30));
  EXPECT_THAT(List(kUpdate, 1), ElementsAre(0x30));
  // The offset counts after sorting: descending gives 0x30, 0x1f, 0x02, so offset 1 is 0x1f.
  EXPECT_THAT(List(kAll, 1, 1, KRO_DREB_TASK_SORT_DESCENDING), ElementsAre(0x1f));
  EXPECT_THAT(List(kAll, 2, 8, KRO_DREB_TASK_SORT_DESCENDING), ElementsAre(0x02));
  EXPECT_THAT(List(kAll, 0, 0), ElementsAre());

  // Find works from what the start has loaded, so it answers without the disk.
  platform::Unmount("/user", 0);
  EXPECT_EQ(Find(kContent), 0x1f);
  EXPECT_EQ(Find(kContent, kUpdate), 0x80990006);
  EXPECT_EQ(Find(std::string(36, 'A')), 0x80990019);
  EXPECT_EQ(Find(std::string(35, 'A')), 0x80990004);
  EXPECT_EQ(Find(std::string(35, 'A') + "."), 0x80990004);
}

TEST_F(EngineTest, LeavesOutWhatIsNoTask) {
  for (const int32_t id : {0, -1, -2, 1, 2, 3, 4, 5, 6, 10}) Store(id, StoredSystemUpdate(1));
  const auto folder = [&](int32_t id) { return StoredTaskFolder(device_, id); };
  Store(2, StoredSystemUpdate(1), {{key::kType, 4}});
  // 21 cut to four bits would be 5, the sub-type of a system update, and the task would wrongly be
  // listed.
  Store(3, StoredSystemUpdate(1), {{key::kSubType, 16 + 5}});
  std::filesystem::resize_file(folder(4) / "d1.pdb", 25);
  std::filesystem::remove(folder(5) / "f0.pdb");
  std::filesystem::remove(folder(6) / "d1.pdb");
  // Opening a FIFO for reading normally waits for a writer, so the start must not hang on a data
  // file that isn't a regular one.
  ASSERT_EQ(mkfifo((folder(6) / "d1.pdb").c_str(), 0600), 0);
  std::filesystem::rename(folder(10), folder(10).replace_filename("0000000A"));
  const std::string log = CapturedOutput([] { Start(); });
  // -2 comes before 1 because IDs are signed. The five log entries match tasks 2 to 6; 0, -1 and
  // the folder with the capital A leave none.
  EXPECT_THAT(List(kAll), ElementsAre(-2, 1));
  EXPECT_EQ(std::ranges::count(log, '['), 5) << log;
}

TEST_F(EngineTest, RestoresWordsAndProgress) {
  // Item keys lie 32 apart, so + 32 addresses item 1, which kCurrentItem makes the one that the
  // progress reports. 1 << 40 would be lost if its size were cut to 32 bits.
  Store(1, StoredSystemUpdate(1),
        {{key::kState, 2},
         {key::kRunState, int64_t{7}},
         {key::kError, -5},
         {key::kItemCount, 2},
         {key::kCurrentItem, 1},
         {key::kTotalTransferred, 900},
         {5002 + 32, uint64_t{1} << 40},
         {5003 + 32, uint64_t{6}}});
  Store(2, {{key::kType, 2}, {key::kSubType, 3}, {key::kUploadService, 3}, {key::kState, 3}});
  ASSERT_EQ(Start(), 0u);
  KroDrebQueryTaskResult result;
  uint32_t listed;
  kroDrebDownloadQueryTask(0, 1, kAll, {}, {}, &listed, &result);
  // The stored state 2 comes back as 1, both at bit 8 here and in the lowest bits of the progress
  // below, while the run state 7 is kept.
  EXPECT_EQ(result.param, 1u | 5 << 4 | 1 << 8 | 7 << 14 | 1 << 26);
  EXPECT_EQ(OruTaskManager::GetInstance()->Find(2)->getParam(), 2u | 3 << 4 | 3 << 8 | 3 << 27);

  KroDrebTaskProgress progress;
  ASSERT_EQ(kroDrebGetTaskProgress(1, &progress), 0);
  EXPECT_THAT(progress, testing::FieldsAre(1 | 7 << 2, -5, uint64_t{1} << 40, 6, 1000, 900, 1, 2,
                                           UINT32_MAX, UINT32_MAX));
}

TEST_F(EngineTest, AnswersFromATasksFiles) {
  // With only two keys stored, this task shows what missing ones give: 0 for the values 7 and 9,
  // an error for the item value 14, and empty texts.
  Store(1, {{key::kType, 1}, {key::kSubType, 5}});
  Store(2, StoredPatch(kContent, "01.05"),
        {{key::kForced, 1},
         {key::kSourceType, int64_t{2}},
         {key::kTitle, std::string(300, 't')},
         {key::kIconPath, "/icon"},
         {5000 + 32 * 31, "last"},
         {5012 + 32 * 31, 0xf0000001}});
  ASSERT_EQ(Start(), 0u);
  const struct {
    int32_t task, id;
    uint32_t index;
    int64_t expected;
  } cases[] = {{2, 3, 0, 1},
               {2, 7, 0, 1},
               {2, 9, 0, 2},
               {2, 12, 0, 1000},
               {2, 14, 31, 0xf0000001},
               {2, 14, 32, 0x80990004},
               {2, 3, 1, 0x80990004},
               {2, 8, 0, 0x80990004},
               {1, 7, 0, 0},
               {1, 9, 0, 0},
               {1, 14, 0, 0x80990020}};
  for (const auto& [task, id, index, expected] : cases) {
    EXPECT_EQ(Number(task, id, index), expected) << task << " " << id << " " << index;
  }

  // The 0xff filler shows which bytes are written. No final zero is added, so the sixth byte
  // survives. A text too long for its room is cut without an error: "last" becomes "las", and the
  // length is the 3 bytes copied, not 4. The expected literals are split because a 5 right after
  // \xff would join the escape.
  std::string text(6, '\xff');
  uint32_t length;
  EXPECT_EQ(kroDrebGetTaskInfoValueString(2, KRO_DREB_VALUE_PATCH_VERSION, text.data(), 6, &length),
            0);
  EXPECT_EQ(text + std::to_string(length),
            "01.05\xff"
            "5");
  EXPECT_EQ(
      kroDrebGetTaskInfoValueStringIndex(2, 31, KRO_DREB_VALUE_ITEM_URL, text.data(), 3, &length),
      0);
  EXPECT_EQ(text + std::to_string(length),
            "las05\xff"
            "3");

  KroDrebDownloadTaskInfo info;
  EXPECT_EQ(kroDrebDownloadGetTaskInfo(2, &info), 0);
  EXPECT_EQ(std::string(info.title) + info.icon_path, std::string(255, 't') + "/icon");
  EXPECT_EQ(kroDrebDownloadGetTaskInfo(1, &info), 0);
  EXPECT_EQ(std::string(info.title) + info.icon_path, "");
  {
    const FullHeap full;
    EXPECT_EQ(Number(2, 9), 0x80990011);
    EXPECT_THAT(List(kAll), ElementsAre(0x80990011));
  }
  // Unlike Find, these values are read from the task's files at each query, so they fail once the
  // disk is gone.
  platform::Unmount("/user", 0);
  EXPECT_EQ(Number(2, 9), 0x80020002) << "a default stands in for a key, not for the disk";
}

TEST_F(EngineTest, MayEndAndStartWhileItIsAsked) {
  Store(1, StoredSystemUpdate(7));
  std::atomic<int> answers = 0;
  const auto ask = [&](std::stop_token stop) {
    while (!stop.stop_requested()) {
      const int64_t answer = Number(1, 14);
      ASSERT_TRUE(answer == 7 || answer == 0x80990002) << answer;
      answers += answer == 7;
    }
  };
  const std::jthread askers[] = {std::jthread(ask), std::jthread(ask)};
  for (int round = 0; round < 10; ++round) {
    ASSERT_TRUE(Eventually([] { return Start() == 0; }));
    // Each round waits for an answer given while the engine runs, so that the end falls among live
    // queries.
    ASSERT_TRUE(Eventually([&, before = answers.load()] { return answers > before; }));
    kroDrebTerm();
  }
}

// A job that logs what happens to it. The job "long" runs until it is cancelled, and "greedy" asks
// for too much memory.
class TestJob : public OruJob {
 public:
  TestJob(const char* name, Inbox<std::string>& log) : OruJob(name), log_(log) {}

  // "long" returns 5 although it was cancelled, so the result of a job that has run stands. For
  // "greedy" the vector throws, and the job thread has to turn that into an error code.
  int32_t Run() override {
    log_.Put(name().c_str());
    if (name() == "long") Eventually([&] { return IsCanceled(); });
    return oruvector<char>(name() == "greedy" ? 5'000'000 : 5).size();
  }
  void Finished(int32_t result) override {
    log_.Put((std::ostringstream() << name() << " " << std::hex << result).str());
  }

 private:
  Inbox<std::string>& log_;
};

TEST_F(EngineTest, EveryJobIsFinishedOnce) {
  Inbox<std::string> log;
  const auto queued = [&](const char* name) {
    const OruJobManager::Job job = std::make_shared<TestJob>(name, log);
    EXPECT_EQ(OruJobManager::Enqueue(job), 0);
    return job;
  };
  ASSERT_EQ(Start(), 0u);
  const auto running = queued("long");
  // The thread is now busy, so the jobs below stay queued. Cancel on a job only marks it: "marked"
  // keeps its place and is finished without running when its turn comes. The manager's Cancel
  // finishes a queued job at once, so "withdrawn" is logged before the running job ends.
  EXPECT_THAT(log.Next(1), ElementsAre("long"));
  queued("greedy");
  queued("marked")->Cancel();
  EXPECT_EQ(OruJobManager::Cancel(queued("withdrawn")), 0);
  queued("long");
  queued("last");
  EXPECT_EQ(OruJobManager::Cancel(running), 0);
  EXPECT_THAT(log.Next(6), ElementsAre("withdrawn 8099000b", "long 5", "greedy", "greedy 80990011",
                                       "marked 8099000b", "long"));
  EXPECT_EQ(Code(OruJobManager::Cancel(running)), 0x80990019);
  // Finishes the remaining jobs while the log still exists; the fixture's destructor runs only
  // after this test's locals are gone. The queued "last" is finished without running, before the
  // second "long" returns.
  kroDrebTerm();
  EXPECT_THAT(log.Rest(), ElementsAre("last 8099000b", "long 5"));
  EXPECT_EQ(Code(OruJobManager::Enqueue(running)), 0x80990002);
}

}  // namespace
}  // namespace oru
