// The round of checks that the updater runs on its own: first for the system software, then for
// the patches of each title that was played in the last three months.
#pragma once

#include <cstdint>
#include <functional>

#include "updater/checker/check_handle.h"
#include "updater/events/records.h"
#include "updater/scheduler/app_db_json.h"

namespace kro::Updater::Scheduler {

// The functions that run the checks. They are passed in, because they belong to the core, and this
// folder can't include its headers.
struct CheckCalls {
  std::function<int32_t(UpsrvUpdateChecker&, const KroUpsrvUpdateCheckParam&,
                        KroUpsrvUpdateCheckResult*)>
      system;
  std::function<int32_t(UpsrvUpdateChecker&, const KroUpsrvUpdateCheckGameUpdateParam&,
                        KroUpsrvUpdateCheckGameUpdateResult*)>
      game;
};

// What has started a round. Only a round of type kTimer leads to downloads. A round of type
// kNetwork checks only the system software. kFirst is the first round that UpdateNetTrigger runs.
enum class UpdateCheckTriggerType : int32_t { kTimer = 0, kNetwork = 2, kFirst = 3 };

class UpdateTrigger {
 public:
  explicit UpdateTrigger(CheckCalls calls) : calls_(std::move(calls)) {}

  // Runs a round, and holds the disk until it is over. Each check reports its result or failure as
  // an event, and after a failure the next check is still made. Only one thread at a time may call
  // it.
  void CheckUpdate(UpdateCheckTriggerType type);

  // Ends the round that is running. All later rounds end at once. Any thread may call it.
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
