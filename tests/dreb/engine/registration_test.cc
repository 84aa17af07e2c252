#include "dreb/engine/registration.h"

#include "dreb/base/base_fixture.h"
#include "dreb/engine/jobs/job_manager.h"
#include "dreb/engine/jobs/job_truncate.h"
#include "dreb/engine/package_registration.h"
#include "dreb/engine/run_fixture.h"
#include "lab/sample_package.h"
#include "support/inbox.h"
#include "support/system_calls.h"

namespace oru {
namespace {

using Factory = OruTaskFactory;

class RegistrationTest : public RunFixture {
 protected:
  RegistrationTest() {
    create_directories(Host("update"));
    WriteFile(Host("save"), "12345");
    WriteFile(Host("icon"), "png");
    WriteFile(Host("meta.json"), "{}");
    Start();
  }

  template <typename T = orustring>
  T Stored(OruParamKey key) {
    return RunningEngine::Stored<T>(id_, key);
  }
  int32_t RegisterUpdate() {
    return Factory::RegisterSystemUpdate({KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE,
                                          {},
                                          0,
                                          nullptr,
                                          "Update",
                                          items_,
                                          2,
                                          KRO_DREB_DOWNLOAD_OPTION_FORCED},
                                         id_);
  }
  bool HasNoTask() { return is_empty(Host("dreb/task")) && id_ == KRO_DREB_INVALID_TASK_ID; }

  KroDrebDownloadItemParam items_[2] = {{"http://127.0.0.1/a", "/user/update/a", 100, 1, 2},
                                        {"https://127.0.0.1/b", "/user/update/b", 300, 3, 4}};
  KroDrebTaskId id_ = KRO_DREB_INVALID_TASK_ID;
};

TEST_F(RegistrationTest, ASystemUpdateGetsTheNextFreeIdItsValuesAndItsFiles) {
  Store(7);
  WriteFile(StoredTaskFolder(device_, 8) / "d0.pdb", "damaged");
  engine_->Restart();
  ASSERT_EQ(RegisterUpdate(), 0);
  EXPECT_EQ(id_, 9);
  EXPECT_EQ(file_size(Host("update/a.net.temp")), 100u);
  EXPECT_EQ(file_size(Host("update/b.net.temp")), 300u);

  engine_->Restart();
  KroDrebTaskProgress progress;
  ASSERT_EQ(kroDrebGetTaskProgress(id_, &progress), 0);
  EXPECT_EQ(progress.total_length, 400u);
  EXPECT_EQ(progress.item_count, 2u);
  EXPECT_EQ(engine_->StatusOf(id_).state, kWaiting);
  EXPECT_EQ(Stored(key::OfItem(key::kItemDestination, 1)), "/user/update/b");
  EXPECT_EQ(Stored<uint32_t>(key::OfItem(key::kItemSdkVersion, 1)), 4u);
  EXPECT_TRUE(Stored<bool>(key::kForced));
  EXPECT_EQ(engine_->task(id_).setRunStatus(1), 0);
}

TEST_F(RegistrationTest, AFailureLeavesNothing) {
  items_[1].save_path = "/user/no_folder/b";
  EXPECT_LT(RegisterUpdate(), 0);
  EXPECT_TRUE(is_empty(Host("update")));
  WriteFile(Host("update/a.net.temp"), "another task's");
  EXPECT_LT(RegisterUpdate(), 0);
  EXPECT_TRUE(ReadFile(Host("update/a.net.temp")).starts_with("another task's"));
  items_[1] = {"/mnt/usb/b", "/user/update/b", 1, 0, 0};
  EXPECT_EQ(RegisterUpdate(), kBadArgument) << "two kinds of source";
  items_[1] = {items_[0].url, "/user/update/b", UINT64_MAX - 50, 0, 0};
  EXPECT_EQ(RegisterUpdate(), kBadArgument);

  EXPECT_EQ(
      OruPackageFactory::RegisterPackage(
          {KRO_DREB_TASK_SUB_TYPE_GAME, kUser, "XX0000-../../etc_00-0000000000000001", "/a"}, id_),
      kBadArgument);
  OruUploadParam upload = {
      KRO_DREB_TASK_SUB_TYPE_MEDIA_1, {}, kUser, "/user/save", 0, "/user/meta.json"};
  EXPECT_EQ(Factory::RegisterUpload(upload, id_), kBadArgument) << "media without a service";
  upload.sub_type = KRO_DREB_TASK_SUB_TYPE_SAVE_DATA;
  upload.icon_path = "/user/no_icon";
  upload.move_files = true;
  EXPECT_LT(Factory::RegisterUpload(upload, id_), 0);
  EXPECT_EQ(ReadFile(Host("save")), "12345");

  WriteFile(device_.folder() / "root/mnt/disc/app/KXTA00001/app.pkg", SamplePackage());
  EXPECT_EQ(OruPackageFactory::RegisterDiscCopy("KXTA00001", id_), kNotSupported);
  EXPECT_EQ(OruPackageFactory::RegisterDiscCopy("../../etc", id_), kBadArgument);

  EXPECT_TRUE(HasNoTask());

  items_[1] = items_[0];
  const FullHeap full;
  EXPECT_EQ(RegisterUpdate(), kNoMemory);
  EXPECT_TRUE(HasNoTask());
}

TEST_F(RegistrationTest, SaveDataGoesIntoTheTasksFolderAndMediaStays) {
  ASSERT_EQ(
      Factory::RegisterUpload({KRO_DREB_TASK_SUB_TYPE_MEDIA_1, KRO_DREB_UPLOAD_SERVICE_TWITTER,
                               kUser, "/user/icon", 0, "/user/meta.json", "image/png"},
                              id_),
      0);
  EXPECT_EQ(engine_->task(id_).getVariant(), KRO_DREB_UPLOAD_SERVICE_TWITTER);
  EXPECT_EQ(Stored(key::kItemSource), "/user/icon");
  EXPECT_EQ(Stored(key::kUploadMimeType), "image/png");

  ASSERT_EQ(Factory::RegisterUpload({KRO_DREB_TASK_SUB_TYPE_SAVE_DATA,
                                     {},
                                     kUser,
                                     "/user/save",
                                     0,
                                     "/user/meta.json",
                                     nullptr,
                                     "/user/icon",
                                     true},
                                    id_),
            0);
  const auto folder = StoredTaskFolder(device_, 2);
  EXPECT_EQ(Stored(key::kItemSource), "/user/dreb/task/00000002/savdata.dat");
  EXPECT_EQ(Stored(key::kIconPath), "/user/dreb/task/00000002/icon.dat");
  EXPECT_EQ(Stored<uint64_t>(key::kItemLength), 5u);
  EXPECT_EQ(ReadFile(folder / "savdata.dat") + ReadFile(folder / "icon.dat") +
                ReadFile(folder / Stored(key::kUploadParamFile)),
            "12345png{}");
  EXPECT_FALSE(exists(Host("save")));
}

TEST_F(RegistrationTest, APackageTellsTheNetworkWhoAsks) {
  const auto query = [&](const char* url, int32_t expected = 0) {
    orustring text = "old";
    EXPECT_EQ(ScriptedActivity(engine_->task(id_), script_).getCdnQuery(url, text), expected);
    return text;
  };
  Store(0x29);
  engine_->Restart();
  OruPackageParam game = {KRO_DREB_TASK_SUB_TYPE_GAME, kUser, kSampleContentId, items_[0].url};
  ASSERT_EQ(OruPackageFactory::RegisterPackage(game, id_), 0);
  EXPECT_EQ(query("http://127.0.0.1/p/game.json"),
            "?downloadId=0000002a&serverIpAddr=127.0.0.1&country=&downloadType=ob&q="
            "cd2662154e6d76b2b2b92e70c0cac3ccf534f9b74eb5b89819ec509083d00a50");
  EXPECT_EQ(query("/mnt/usb/game.pkg"), "");

  game.user_id = kUser + 1;
  ASSERT_EQ(OruPackageFactory::RegisterPackage(game, id_), 0);
  EXPECT_EQ(query("http://[", kParamNotFound), "?downloadId=0000002b");

  ASSERT_EQ(OruPackageFactory::RegisterPatch({KRO_DREB_TASK_SUB_TYPE_PATCH,
                                              {},
                                              100,
                                              nullptr,
                                              nullptr,
                                              items_,
                                              1,
                                              0,
                                              "01.00",
                                              "01.05",
                                              0,
                                              kSampleContentId},
                                             id_),
            0);
  EXPECT_EQ(query("https://127.0.0.1/patch.json"),
            "?downloadId=0000002c&serverIpAddr=127.0.0.1&downloadType=ob&product=0184");
  EXPECT_EQ(Stored(key::kPatchVersion), "01.05");
  KroDrebTaskId found = 0;
  kroDrebDownloadFindTaskByContentId(kSampleContentId, KRO_DREB_TASK_SUB_TYPE_PATCH, &found);
  EXPECT_EQ(found, id_);
}

TEST_F(RegistrationTest, AGamesDownloadIsFollowedByOneTaskForItsOtherChunks) {
  ASSERT_EQ(OruPackageFactory::RegisterPackage(
                {KRO_DREB_TASK_SUB_TYPE_GAME, kUser, kSampleContentId, "/mnt/usb/game.pkg"}, id_),
            0);
  const OruFennoxLocusList status = {3, 0, 0, 0};
  OruParamTransaction::set(id_, key::kFennoxAppStatus, status);
  OruParamTransaction::set(id_, key::kFennoxToDoList, OruFennoxToDoList{{0, 3}});
  // The game already has its blocks, so it doesn't matter how much space is free.
  const auto unknown_space = [](const SystemCall&) { return EIO; };
  InterceptCalls({SYS_fstatfs}, unknown_space,
                 [&] { EXPECT_EQ(manager().createFennoxTask(id_), 0); });
  EXPECT_EQ(manager().createFennoxTask(id_), kRefused);
  KroDrebTaskId old = 0;
  ASSERT_EQ(manager().findFennoxTaskId("KXTA00001", old), 0);
  const auto taken = manager().Find(old);
  manager().stopDownloadTask(old);
  EXPECT_EQ(manager().createFennoxTask(id_), 0) << "the game was deleted and installed again";
  EXPECT_EQ(taken->execute(), kRefused) << "an executor had just taken it when it was stopped";

  ASSERT_EQ(manager().findFennoxTaskId("KXTA00001", id_), 0);
  EXPECT_EQ(engine_->task(id_).getVariant(), ORU_FENNOX_TYPE_LOCAL);
  EXPECT_EQ(Stored(key::kItemSource), "/mnt/usb/game.pkg");
  EXPECT_EQ(Stored(key::kItemDestination), "/user/app/KXTA00001/app.pkg");
  EXPECT_EQ(Stored(key::kItemManifest) + Stored(key::kFennoxScenario), "");
  EXPECT_EQ(Stored<OruFennoxLocusList>(key::kFennoxAppStatus), status);
  EXPECT_NE(Stored<uint64_t>(key::kFennoxLanguageMask), 0u);
  OruFennoxToDoList to_do;
  EXPECT_EQ(OruParamExtraction::get(id_, key::kFennoxToDoList, to_do), kParamNotFound);
}

TEST_F(RegistrationTest, NoFileCanHaveItsBlocksSetAside) {
  Inbox<int32_t> results;
  for (const uint64_t size : {uint64_t{1000}, UINT64_MAX}) {
    OruJobManager::Enqueue(MakeShared<OruJobTruncate>(OruJobTruncate::Param{
        "/user/app.pkg", size, [&](int32_t result) { results.Put(result); }}));
  }
  EXPECT_THAT(results.Next(2), testing::ElementsAre(kNotSupported, kNoFreeSpace));
}

}  // namespace
}  // namespace oru
