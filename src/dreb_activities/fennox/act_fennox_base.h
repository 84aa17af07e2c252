// What the activities that install beside a game share: the title's engine with its stored state,
// the game's notices, and the loop that keeps the engine published for as long as the game runs,
// because the game asks it.
#pragma once

#include <chrono>
#include <cstdint>
#include <string_view>

#include "dreb/engine/act.h"
#include "dreb/engine/tasks/task_fennox.h"
#include "dreb/fennox/context.h"
#include "dreb_activities/fennox/run_condition.h"

namespace oru {

class OruActFennoxBase : public OruAct, private IOruFennoxListener, private IOruGameListener {
 protected:
  static constexpr KroDrebTaskRunState kTransferring = 2;
  // Between two tries of anything that didn't come to its end.
  static constexpr std::chrono::seconds kPause{1};

  explicit OruActFennoxBase(OruTaskFennox& task) : OruAct(task), fennox_task_(task) {}

  // Notices come only between these two, so they never meet half an object.
  int32_t preProcess() override;
  void postProcess() override;
  void onCancelled() override;

  // Does what there is to do now. After a success the next call waits for an interruption.
  virtual int32_t Watch() = 0;
  // The to-do list or the languages have changed; `stored` if the task has them too.
  virtual void OnWishesChanged(bool stored) = 0;
  void onInstallSpeedChanged(int32_t speed) override;

  // Into `resolver_` and the engine.
  int32_t LoadChunks(const OruCancel* cancel);
  // Publishes the engine, and watches until the game is not running or the shutdown has begun. The
  // result of the last watch.
  int32_t Serve(IOruFennoxEtaCalculator& calculator);

  OruTaskFennox& fennox_task_;
  OruFennox engine_;
  OruFennoxInstallSpeedHandler speed_handler_{engine_};
  RunCondition condition_;
  orustring title_id_;
  OruFennoxChunkResolver resolver_;
  OruFennoxBitmap bitmap_;

 private:
  bool AwaitNextWatch(bool all_done);

  void onChunkStatusChanged(const OruFennoxLocusList& status) override;
  void onToDoListChanged() override;
  void onLanguageMaskChanged() override;

  // The task passes on only those of its own title.
  void GameWillStart(std::string_view) override { condition_.Set(&RunFlags::game_running, true); }
  void GameStopped(std::string_view) override { condition_.Set(&RunFlags::game_running, false); }
  void GameSuspended(std::string_view) override { condition_.Set(&RunFlags::game_suspended, true); }
  void GameWillResume(std::string_view) override {
    condition_.Set(&RunFlags::game_suspended, false);
  }
};

}  // namespace oru
