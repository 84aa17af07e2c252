#include "support/running_manager.h"

#include <mutex>

#include "base/text.h"
#include "common_lib/json/json_manager.h"
#include "lab/ca_list.h"
#include "lab/online_service.h"
#include "net/libnet/library.h"
#include "platform/deployment.h"
#include "system/kernel/process.h"
#include "system/user_service/user_service.h"
#include "updater/core/upsrv.h"
#include "yn/ynext/memory/heap.h"

lab::Account Anna() { return {0x1122334455660001, "Anna", "m-anna", lab::kAnnasRefreshToken}; }
lab::Account Ben() { return {0x1122334455660002, "Ben", "m-ben", lab::kBensRefreshToken}; }

KroYnOnlineId OnlineId(std::string_view text) {
  KroYnOnlineId online_id = {};
  base::CopyPadded(online_id.data, text);
  return online_id;
}

std::filesystem::path HomeOf(const TestDevice& device, int32_t user_id) {
  char name[9];
  snprintf(name, sizeof(name), "%08x", user_id);
  return device.user_partition() / "home" / name;
}

void MakeSignedInDevice(const TestDevice& device, const std::vector<lab::Account>& accounts,
                        SettingChanges changes) {
  uint8_t key[16];
  ASSERT_TRUE(platform::DeployedKey("account_file_key", key));
  for (size_t slot = 0; slot < 16; ++slot) {
    const std::string index = "[" + std::to_string(slot) + "]";
    const bool taken = slot < accounts.size();
    changes.emplace("UserId" + index, std::to_string(taken ? kFirstUserId + slot : 0));
    changes.emplace("UserAccountId" + index, std::to_string(taken ? accounts[slot].id : 0));
    if (taken) lab::WriteAccountFiles(HomeOf(device, kFirstUserId + slot), accounts[slot], key);
  }
  MakeSampleDevice(device, changes);
  lab::InstallCaList(device.folder());
}

void StartBelowManager() {
  static std::once_flag once;
  std::call_once(once, [] {
    kroKernelRyxInit();
    kroUserServiceInitialize(nullptr);
    kroNetInit();
    jsonInit();
    ASSERT_EQ(kroYnArchInit(), 0);
    ASSERT_EQ(kroUpsrvInitializeInt(nullptr), 0);
  });
}

RunningManager::RunningManager() {
  StartBelowManager();
  EXPECT_EQ(kroYnManagerHulInit(), 0);
  EXPECT_EQ(kroYnManagerHulInitSyncUsers(), 0);
}

RunningManager::~RunningManager() { kroYnManagerHulTerm(); }
