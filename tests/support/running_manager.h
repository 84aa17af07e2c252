// The account manager, with users who have signed in. A test that uses it links running_manager.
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

// The user id of the first account. The ids of the others follow it.
constexpr int32_t kFirstUserId = 0x10000001;

// An account that lab/online_service knows.
lab::Account Anna();
// Another account that lab/online_service knows.
lab::Account Ben();

KroYnOnlineId OnlineId(std::string_view text);

// Returns the user's home folder on the host. The account files are in its folder "yn".
std::filesystem::path HomeOf(const TestDevice& device, int32_t user_id);

// Makes `device` a copy of the lab's sample device on which these accounts are signed in, and puts
// the list of trusted authorities there. `device` must have been made with a device.conf that has
// the "account_file_key".
void MakeSignedInDevice(const TestDevice& device, const std::vector<lab::Account>& accounts,
                        SettingChanges changes = {});

// Starts everything that the manager needs, except for network control, and leaves it running until
// the process ends.
void StartBelowManager();

// Starts everything that the manager needs, and the manager with its users. The manager ends with
// this object.
class RunningManager {
 public:
  RunningManager();
  ~RunningManager();
  RunningManager(const RunningManager&) = delete;
  RunningManager& operator=(const RunningManager&) = delete;
};
