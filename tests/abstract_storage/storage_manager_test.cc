#include "abstract_storage/local/local_content.h"
#include "abstract_storage/local/local_folder.h"
#include "abstract_storage/storage_fixture.h"
#include "support/output.h"

namespace AbstractStorage {
namespace {

using enum ServiceType;

class ManagerTest : public StorageTest {
 protected:
  std::vector<String> Names() {
    std::vector<String> names = {"stale"};
    EXPECT_EQ(manager_.GetStorageNameList(names), 0);
    return names;
  }
};

TEST_F(ManagerTest, StoragesComeAndGoWithTheirServices) {
  EXPECT_EQ(manager_.Terminate(), 0);
  EXPECT_EQ(Code(manager_.Terminate()), 0x809e0003);
  EXPECT_EQ(manager_.Initialize(), 0);
  EXPECT_EQ(Code(manager_.Initialize()), 0x809e0003);
  EXPECT_EQ(manager_.Load(kFacebook), 0);
  EXPECT_EQ(Code(manager_.Load(kFacebook)), 0x809e0003);
  EXPECT_EQ(Code(manager_.Load(ServiceType{7})), 0x809e0001);
  EXPECT_EQ(manager_.Load(kLocal), 0);
  EXPECT_THAT(Names(), ElementsAre("facebook:", "/user", "/hostfs"));

  auto storage = StorageOf("xfacebook:/user/");
  EXPECT_EQ(storage->GetService(), kFacebook);
  EXPECT_EQ(storage->GetStorageName(), "facebook:");
  EXPECT_EQ(manager_.Unload(kFacebook), 0);
  EXPECT_EQ(Code(manager_.Unload(kFacebook)), 0x809e0004);
  EXPECT_THAT(Names(), ElementsAre("/user", "/hostfs"));
  EXPECT_EQ(storage->GetStorageName(), "");
  EXPECT_EQ(Code(manager_.GetStorage("facebook:", storage)), 0x809e0004);
  EXPECT_EQ(storage, nullptr);
}

TEST_F(ManagerTest, ListenersHearOfEveryStorage) {
  Listener listener;
  StorageEventListener* const ear = &listener;
  EXPECT_EQ(manager_.RegisterListener(ear), 0);
  EXPECT_EQ(Code(manager_.RegisterListener(ear)), 0x809e0003);
  EXPECT_EQ(manager_.Update(kLocal), 0);
  manager_.Unload(kTwitter);
  EXPECT_EQ(Code(manager_.Update(kTwitter)), 0x809e0004);
  manager_.NotifyStorageAttached("orphan:", kTwitter);
  manager_.NotifyStorageAttached("/usb", kLocal);
  manager_.NotifyStorageDetached("youtube");
  manager_.NotifyStorageDetached("youtube:");
  EXPECT_EQ(manager_.UnregisterListener(ear), 0);
  EXPECT_EQ(Code(manager_.UnregisterListener(ear)), 0x809e0004);
  manager_.Unload(kFacebook);
  EXPECT_THAT(listener.heard, ElementsAre("detached /user", "detached /hostfs", "attached /user",
                                          "attached /hostfs", "detached twitter:", "attached /usb",
                                          "detached youtube:"));
  EXPECT_THAT(Names(), ElementsAre("/user", "/hostfs", "/usb"));
}

TEST_F(ManagerTest, AServiceThatDoesNotStartIsNotKept) {
  struct Refusing : Service {
    Refusing() : Service(kLocal) {}
    int32_t Start() override { return -5; }
    int32_t SearchStorage() override { return 0; }
    int32_t create_storage_instance(std::string_view, std::shared_ptr<Storage>&) override {
      return 0;
    }
  };
  manager_.Unload(kLocal);
  manager_.SetServiceFactory(
      [](ServiceType) -> std::unique_ptr<Service> { return std::make_unique<Refusing>(); });
  EXPECT_EQ(manager_.Load(kLocal), -5);
  EXPECT_EQ(manager_.get_service_instance(kLocal), nullptr);
}

TEST_F(ManagerTest, ThreadsLoadAndLookUpSideBySide) {
  const auto churn = [&] {
    for (int round = 0; round < 300; ++round) {
      if (manager_.Initialize() == 0) manager_.Load(kLocal);
      std::shared_ptr<Storage> storage;
      std::shared_ptr<Item> item;
      if (manager_.GetStorage("/user", storage) == 0) {
        EXPECT_EQ(storage->CreateRecursive("/user/a.jpg", ItemType::kContent, item), 0);
      }
      EXPECT_LE(Names().size(), 5u);
      manager_.Terminate();
    }
  };
  const std::jthread other(churn);
  churn();
}

TEST_F(ManagerTest, NamesAreCutFromPaths) {
  for (const auto& [path, name] : std::map<std::string_view, std::string_view>{
           {"/photos/", "/"}, {"/user/photos", "photos/"}, {"/", "/"}, {"a", "/"}, {"", ""}}) {
    EXPECT_EQ(LocalFolder(path).GetName(), name) << path;
  }
  EXPECT_EQ(LocalContent("/user/a.jpg").GetName(), "a.jpg");
  EXPECT_EQ(LocalContent("a.jpg").GetName(), "a.jpg");
  EXPECT_EQ(StorageOf("/user/x")->GetName(), "/user");
  EXPECT_EQ(Item::GetName("facebook:/me/"), "me");
  EXPECT_EQ(Item::GetName("twitter:/me"), "me");
  EXPECT_EQ(Item::GetName(""), "");
  EXPECT_EQ(Content::GetExtension("/a.b/c"), "b/c");
  EXPECT_EQ(Content::GetExtension("/a/b"), "");
}

TEST(StorageModule, StartsTheManagerOnAHeapThatCanBeFull) {
  EXPECT_EQ(CapturedOutput(abstractStorageInit), "[KroRyxCore] AbstractStorage Initialize: 0x0\n");
  StorageManager& manager = *StorageManager::GetInstance();
  std::shared_ptr<Storage> storage;
  ASSERT_EQ(manager.Load(kLocal), 0);
  ASSERT_EQ(manager.GetStorage("/user", storage), 0);
  std::shared_ptr<Item> item;
  EXPECT_EQ(Code(storage->GetItem(std::string(3 << 20, 'x'), item)), 0x809e0006);
  EXPECT_EQ(abstractStorageTerm(), 0);
  const std::string line = "[KroRyxCore] AbstractStorage Terminate: 0x809e0003\n";
  EXPECT_EQ(CapturedOutput(abstractStorageTerm), line + line);
}

TEST(StorageModule, BeforeItsStartTheManagerWarnsAndUsesTheCommonHeap) {
  EXPECT_EQ(CapturedOutput([] { String(3 << 20, 'x'); }),
            "[GetInstance]WARNING:Undefined Memory Allocator\n");
}

}  // namespace
}  // namespace AbstractStorage
