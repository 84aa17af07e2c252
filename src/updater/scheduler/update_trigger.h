// The round of checks that the updater makes of its own accord: the system software, then the
// patches of every title that was played lately.
#pragma once

#include <cstdint>
#include <functional>

#include "updater/checker/check_handle.h"
#include "updater/events/records.h"
#include "updater/scheduler/app_db_json.h"

namespace kro::Updater::Scheduler {

// The checks themselves are the core's, which lies above.
struct CheckCalls {
  std::function<int32_t(UpsrvUpdateChecker&, const KroUpsrvUpdateCheckParam&,
                        KroUpsrvUpdateCheckResult*)>
      system;
  std::function<int32_t(UpsrvUpdateChecker&, const KroUpsrvUpdateCheckGameUpdateParam&,
                        KroUpsrvUpdateCheckGameUpdateResult*)>
      game;
};

// Only the timer's rounds lead to downloads, and the network's leave the titles out.
enum class UpdateCheckTriggerType : int32_t { kTimer = 0, kNetwork = 2, kFirst = 3 };

class UpdateTrigger {
 public:
  explicit UpdateTrigger(CheckCalls calls) : calls_(std::move(calls)) {}

  // Holds the disk meanwhile. What each check finds, and how it fails, is told by its event; no
  // failure keeps the next from being made. For one thread at a time.
  void CheckUpdate(UpdateCheckTriggerType type);

  // From any thread: ends the round that runs, and all later ones.
  void CancelCheck() { handle_.cancellation.Cancel(); }

 private:
  int32_t CheckSystemSoftwareUpdate(UpdateCheckTriggerType type);
  int32_t CheckRecentlyPlayedGames(UpdateCheckTriggerType type);
  int32_t CheckGamePatch(UpdateCheckTriggerType type, const AppInfo& info);

  const CheckCalls calls_;
  UpsrvUpdateChecker handle_;
  AppDbJson app_db_;
};

}  // namespace kro::Updater::Scheduler
