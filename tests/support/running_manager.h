// The account manager, with users who have signed in. A test that includes this names
// running_manager among its libraries.
//
//   TestDevice device{lab::OnlineDeviceConf()};
//   lab::OnlineService service;
//   MakeSignedInDevice(device, {Anna(), Ben()});
//   RunningManager manager;
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "lab/account_files.h"
#include "support/sample_settings.h"
#include "yn_manager/service/yn_manager_hul.h"

// The first account's; the others follow.
constexpr int32_t kFirstUserId = 0x10000001;

// The accounts that lab/online_service knows.
lab::Account Anna();
lab::Account Ben();

KroYnOnlineId OnlineId(std::string_view text);

// Where the user's "yn" folder lies on the host.
std::filesystem::path HomeOf(const TestDevice& device, int32_t user_id);

// The sample device with the CA list, these users in place of its own, and their files. Its
// device.conf has the key.
void MakeSignedInDevice(const TestDevice& device, const std::vector<lab::Account>& accounts,
                        SettingChanges changes = {});

// All that the manager stands on, for the rest of the process. Not network control.
void StartBelowManager();

// That, the manager and its users; the manager ends with this object.
class RunningManager {
 public:
  RunningManager();
  ~RunningManager();
  RunningManager(const RunningManager&) = delete;
  RunningManager& operator=(const RunningManager&) = delete;
};
