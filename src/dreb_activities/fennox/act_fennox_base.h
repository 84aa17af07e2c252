// What the activities of play-while-installing tasks share: the title's fennox engine
// (dreb/fennox/fennox.h), the listeners for the game and for that engine, and the loop that does
// the work. The loop doesn't end while the game is running, because the game may call the engine at
// any time.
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
  // How long the activity waits before it repeats something that has failed or was interrupted.
  static constexpr std::chrono::seconds kPause{1};

  explicit OruActFennoxBase(OruTaskFennox& task) : OruAct(task), fennox_task_(task) {}

  // Begins to listen to the game and to the fennox engine.
  int32_t preProcess() override;
  // Ends what preProcess has begun, so no notice arrives while the object is destroyed.
  void postProcess() override;
  void onCancelled() override;

  // Does everything that there is to do at the moment. `serve` calls this again when something has
  // changed (RunFlags::Interrupted), or a second after a failure.
  virtual int32_t watch() = 0;
  // Called when the game has changed its to-do list or its languages.
  virtual void onWishesChanged() = 0;
  void onInstallSpeedChanged(int32_t speed) override;

  // Loads the installed package's chunks into `resolver_` and the fennox engine.
  int32_t loadChunks(const OruCancel* cancel);
  // Sets the fennox engine in the task, and calls `watch` until the game isn't running and has left
  // no new requests, or until the transfer engine shuts down. Returns the result of the last
  // `watch`.
  int32_t serve(IOruFennoxEtaCalculator& calculator);

  OruTaskFennox& fennox_task_;
  OruFennox engine_;
  OruFennoxInstallSpeedHandler speed_handler_{engine_};
  RunCondition condition_;
  orustring title_id_;
  OruFennoxChunkResolver resolver_;
  OruFennoxBitmap bitmap_;

 private:
  bool awaitNextWatch(bool all_done);

  void onChunkStatusChanged(const OruFennoxLocusList& status) override;
  void onToDoListChanged() override;
  void onLanguageMaskChanged() override;

  void GameWillStart(std::string_view) override { condition_.Set(&RunFlags::game_running, true); }
  void GameStopped(std::string_view) override { condition_.Set(&RunFlags::game_running, false); }
  void GameSuspended(std::string_view) override { condition_.Set(&RunFlags::game_suspended, true); }
  void GameWillResume(std::string_view) override {
    condition_.Set(&RunFlags::game_suspended, false);
  }
};

}  // namespace oru
