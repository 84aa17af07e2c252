#include <thread>

#include "support/eventually.h"
#include "updater/update/dreb_wrapper.h"
#include "updater/update/task_manager.h"
#include "updater/updater_fixture.h"

namespace kro::Updater::Update {
namespace {

DownloadTask SystemPackage(std::initializer_list<uint32_t> versions) {
  DownloadTask task(KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE);
  for (const uint32_t version : versions) task.AddItem({"http://h/p", "/update/p", 1000, version});
  return task;
}

DownloadTask Patch(const std::string& version, const std::string& content_id = kContentId,
                   uint64_t size = 1) {
  DownloadTask task(KRO_DREB_TASK_SUB_TYPE_PATCH);
  task.content_id = content_id;
  task.download_patch_version = version;
  task.AddItem({"https://h/m.json", "", size});
  return task;
}

TEST(DownloadTask, MakesRecordsThatPointIntoItselfAfterGrowingAndCopying) {
  auto original = std::make_unique<DownloadTask>(SystemPackage({1, 2, 3, 4, 5}));
  EXPECT_EQ(Code(original->AddItem({"ftp://h/p", "", 1})), 0x80182602u);
  original->AddItem({"/mnt/disc/p", "", 1});
  original->forced = true;
  const DownloadTask copy = *original;
  original.reset();

  KroDrebDownloadVogParam record;
  std::vector<KroDrebDownloadItemParam> items;
  ASSERT_EQ(copy.Get(&record, &items), 0);
  EXPECT_STREQ(record.title, "NO TITLE");
  EXPECT_EQ(record.total_size, 5001u);
  EXPECT_EQ(record.options, 10u);
  ASSERT_EQ(record.item_count, 6u);
  EXPECT_EQ(record.items[0].url, copy.items()[0].url.c_str());

  KroDrebDownloadPatchParam patch;
  EXPECT_EQ(Code(copy.Get(&patch, &items)), 0x80182504u);
  const DownloadTask short_version = Patch("1.1");
  ASSERT_EQ(short_version.Get(&patch, &items), 0);
  EXPECT_EQ(std::string(patch.downloadable_version, 6), std::string("1.1\0\0\0", 6));
}

TEST(DownloadTask, ComparesVersions) {
  EXPECT_TRUE(Patch("01.05") < Patch("1.10"));
  EXPECT_FALSE(Patch("01.05") > Patch("1.10") || Patch("01.05") == Patch("1.10"));
  EXPECT_TRUE(SystemPackage({5, 9}) < SystemPackage({6, 1}));
  EXPECT_TRUE(SystemPackage({5, 9}) > SystemPackage({6, 1}));
  EXPECT_FALSE(SystemPackage({5}) < SystemPackage({6, 1}));
}

TEST(Task, TellsTheProgressOfATransfer) {
  const struct {
    uint32_t state, run_state;
    uint64_t transferred;
    float progress;
  } kCases[] = {{0, 2, 25, 0.25f}, {0, 3, 25, 1},      {1, 2, 25, 0}, {1, 1, 25, 0.25f},
                {2, 7, 25, 1},     {2, 2, 100, 0.99f}, {3, 0, 0, 1}};
  KroDrebTaskProgress transfer = {};
  KroUpsrvUpdateProgressParams progress = {};
  transfer.total_length = 100;
  for (const auto& c : kCases) {
    transfer.word = c.state | c.run_state << 2;
    transfer.total_transferred = c.transferred;
    EXPECT_EQ(ConvertProgress(transfer, &progress), 0);
    EXPECT_EQ(progress.progress, c.progress) << c.state << " " << c.run_state;
  }
  transfer.word = 0;
  transfer.error = -5;
  EXPECT_EQ(ConvertProgress(transfer, &progress), -5);
}

TEST(Task, GoesThroughItsPhasesInOrder) {
  const TestDevice device;
  Task task({});
  EXPECT_EQ(Code(task.Start()), 0x80182505u);
  task.SetDownloadTask(SystemPackage({1}));
  std::thread driver([&] {
    EXPECT_EQ(task.Process(KRO_UPSRV_TASK_CREATED), 0);
    EXPECT_EQ(task.Process(KRO_UPSRV_TASK_STARTED), 0);
    EXPECT_EQ(Code(task.Process(KRO_UPSRV_TASK_DOWNLOADING)), 0x80182507u);
  });
  EXPECT_EQ(task.Start(), 0);
  EXPECT_TRUE(AwaitTimedWait(std::chrono::seconds(0)));
  EXPECT_EQ(device.BootRequests(), "8\n");
  EXPECT_EQ(Code(task.Start()), 0x80182505u);
  EXPECT_EQ(Code(task.DoUpdate()), 0x80182505u);
  EXPECT_EQ(Code(task.ChangePhase(KRO_UPSRV_TASK_IMAGE_WRITING)), 0x80182602u);
  KroUpsrvUpdateProgressParams progress;
  EXPECT_EQ(task.GetProgress(KRO_UPSRV_TASK_STARTED, &progress), 0);
  EXPECT_EQ(progress.progress, 1);
  EXPECT_EQ(task.GetProgress(&progress), 0);
  EXPECT_EQ(progress.progress, 0);
  task.Cancel();
  driver.join();
  EXPECT_EQ(task.ChangePhase(KRO_UPSRV_TASK_FATAL_ERROR), 0);
  EXPECT_EQ(Code(task.ChangePhase(TaskPhase{10})), 0x80182602u);
}

TEST(TaskQueue, IsCountedWhileItsWorkerDeletesTasks) {
  TaskQueue queue;
  ASSERT_EQ(queue.StartWorker(), 0);
  for (int32_t id = 1; id <= 500; ++id) {
    ASSERT_EQ(queue.CreateTask({.download = SystemPackage({1})}), id);
    EXPECT_EQ(queue.GetNumOfTask(), 1);
    queue.CancelTask(id);
  }
  EXPECT_TRUE(Eventually([&] { return queue.WithTask(500, [](Task&) { return 0; }) != 0; }));
}

class TaskManagerTest : public DeviceTest {
 protected:
  void Start() {
    StartLowerFloors(device_);
    ASSERT_EQ(manager_.Initialize(), 0);
  }

  void Store(int32_t id, uint32_t version, const StoredTask& changes = {}) {
    StoredTask task = changes;
    task.merge(StoredSystemUpdate(version));
    WriteStoredTask(device_, id, task);
  }

  bool Boots(const DownloadTask& download) {
    const std::string before = device_.BootRequests();
    EXPECT_EQ(Code(manager_.RequestDownload(download, &held_)), 0u);
    return device_.BootRequests() == before + "8\n";
  }

  std::vector<TaskInfo> Tasks() {
    std::vector<TaskInfo> tasks;
    manager_.WithQueue([&](TaskQueue& queue) {
      const auto keep = [&](Task& task) { return tasks.push_back(task.info()), 0; };
      for (int32_t id = 1; queue.WithTask(id, keep) == 0;) ++id;
      return 0;
    });
    return tasks;
  }

  TaskManager manager_;
  KroDrebTaskId held_;
};

TEST_F(TaskManagerTest, BootsOnlyForWhatIsNewerThanTheEngineHolds) {
  Store(1, 0x01700000);
  Store(2, 0x01900000);
  Store(3, 0, {{oru::key::kSourceType, 1}, {oru::key::kItemSource, "/mnt/disc/p"}});
  const std::string unreadable = With(kContentId, "XX", "UU");
  WriteStoredTask(device_, 4, StoredPatch(kContentId, "01.05"));
  WriteStoredTask(device_, 5, StoredPatch(unreadable, "001.05"));
  WriteStoredTask(device_, 6, StoredPatch(kContentId, "01.07"));
  Start();

  EXPECT_FALSE(Boots(SystemPackage({0x01700000})));
  EXPECT_EQ(held_, 1);
  EXPECT_FALSE(Boots(SystemPackage({0x01900000})));
  EXPECT_EQ(held_, 2);
  EXPECT_TRUE(Boots(SystemPackage({0x01910000}))) << "though the last task could not be restored";
  EXPECT_FALSE(Boots(Patch("01.05")));
  EXPECT_FALSE(Boots(Patch("01.07")));
  EXPECT_TRUE(Boots(Patch("01.10")));
  EXPECT_TRUE(Boots(Patch("01.01", With(kContentId, "XX", "YY"))));
  EXPECT_FALSE(Boots(Patch("99.99", unreadable)));
  EXPECT_EQ(Code(manager_.RequestDownload(Patch("02.00", kContentId, 0), &held_)), 0x80182602u);
  EXPECT_EQ(Code(manager_.RequestDownload(SystemPackage({}), &held_)), 0x80182602u);
}

TEST_F(TaskManagerTest, BootsWhenTheHeldSystemVersionCannotBeRead) {
  StoredTask task = StoredSystemUpdate(0);
  task.erase(oru::key::kItemSdkVersion);
  WriteStoredTask(device_, 1, task);
  WriteFile(device_.folder() / "root/eula.xml", "terms");
  Start();
  EXPECT_TRUE(Boots(SystemPackage({0})));
  EXPECT_FALSE(std::filesystem::exists(device_.folder() / "root/eula.xml"));
}

TEST_F(TaskManagerTest, RestoresStoredUpdatesByTheirRunState) {
  using namespace oru::key;
  const std::string long_url = "http://h/" + std::string(1014, 'a');
  Store(1, 0x01700000, {{kRunState, 2}, {kItemSource, long_url}, {kForced, 1}, {kTitle, "1.70"}});
  Store(2, 0x01700000, {{kRunState, 3}});
  Store(3, 0x01700000, {{kRunState, 5}});
  Store(4, 0x01610000, {{kRunState, 7}});  // this one is installed
  Store(5, 0x01700000, {{kRunState, 7}});
  Store(6, 0x01700000, {{kRunState, 2}, {kError, -1}, {kState, KRO_DREB_TASK_STATE_STOPPED}});
  Store(7, 0x01700000, {{kSourceType, 2}, {kItemSource, "/mnt/usb/p"}});
  Store(8, 0x01700000, {{kItemCount, 2}});
  Store(9, 0x01700000);  // one too many
  WriteFile(device_.folder() / "root/update/KX9UPDATE.VOG", "package");
  Start();

  const std::vector<TaskInfo> tasks = Tasks();
  std::string found;
  for (const TaskInfo& task : tasks) {
    found += std::to_string(task.download->dreb_task_id) + ":" + std::to_string(task.phase) + " ";
  }
  ASSERT_EQ(found, "1:2 2:3 5:5 6:9 ");
  EXPECT_EQ(tasks[0].download->items().at(0).url, long_url);
  EXPECT_EQ(tasks[0].download->title, "1.70");
  EXPECT_TRUE(tasks[0].download->forced);
  EXPECT_EQ(tasks[3].error_code, 1);
}

TEST_F(TaskManagerTest, AnInstalledUpdateNeitherWaitsNorLosesItsTerms) {
  Store(1, 0x01610000, {{oru::key::kRunState, 7}});
  WriteFile(device_.folder() / "root/update/KX9UPDATE.VOG", "package");
  WriteFile(device_.folder() / "root/eula.xml", "terms");
  Start();
  EXPECT_THAT(Tasks(), testing::IsEmpty());
  EXPECT_TRUE(std::filesystem::exists(device_.folder() / "root/eula.xml"));
}

TEST_F(TaskManagerTest, AsksForNothingWithoutTheEngine) {
  StartLowerFloors(device_);
  kroDrebTerm();
  EXPECT_LT(manager_.Initialize(), 0);
  EXPECT_EQ(Code(manager_.RequestDownload(SystemPackage({1}), &held_)), 0x80182502u);
  EXPECT_EQ(PowerControl::ReleaseHDD("Updater"), -1) << "the disk has been given back";
}

}  // namespace
}  // namespace kro::Updater::Update
