#include "dreb_activities/fennox/act_fennox_base.h"

#include "base/scope_exit.h"
#include "common_lib/frame/no_memory.h"
#include "dreb/base/ut.h"
#include "dreb/engine/app_ut.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/task_types/keys.h"
#include "dreb_activities/fennox/speed.h"

namespace oru {

int32_t OruActFennoxBase::preProcess() {
  engine_.addListener(this);
  fennox_task_.SetGameListener(this);
  int32_t result = speed_handler_.Initialize();
  if (result >= 0) result = getValue(key::kTitleId, title_id_);
  if (result < 0) return result;
  condition_.SetIf(&RunFlags::game_running, [this] {
    bool running = false;
    return OruAppUT::IsApplicationRunning(title_id_, running) >= 0 && running;
  });
  return 0;
}

void OruActFennoxBase::postProcess() {
  fennox_task_.ResetGameListener();
  engine_.removeListener(this);
  speed_handler_.Finalize();
}

void OruActFennoxBase::onCancelled() {
  condition_.Set(&RunFlags::canceled, true);
  condition_.Cancel();
  speed_handler_.Cancel();
}

int32_t OruActFennoxBase::loadChunks(const OruCancel* cancel) {
  const int32_t result = OruFennoxUT::LoadChunkResolver(title_id_, resolver_, cancel);
  return result < 0 ? result : engine_.setChunkList(resolver_.getChunkList());
}

int32_t OruActFennoxBase::serve(IOruFennoxEtaCalculator& calculator) {
  engine_.setEtaCalculator(&calculator);
  fennox_task_.setFennox(&engine_);
  const base::ScopeExit withdraw([this] {
    fennox_task_.setFennox(nullptr);
    engine_.setEtaCalculator(nullptr);
  });
  int32_t result = 0;
  while (!OruUT::isShutdownRequested()) {
    condition_.Set(&RunFlags::modified, false);
    // The task keeps the fennox engine even if memory runs out, because the game still calls it.
    result = frame::OrNoMemory(kNoMemory, [this] { return watch(); });
    if (!awaitNextWatch(result >= 0)) break;
  }
  return result;
}

// Waits until it is time to call `watch` again. Returns false if the run is over. A shutdown
// cancels the task, which ends both waits.
bool OruActFennoxBase::awaitNextWatch(bool all_done) {
  if (all_done) {
    const RunFlags flags = condition_.Wait(
        platform::kNever, [](RunFlags now) { return !now.game_running || now.Interrupted(); });
    // What the game has asked for just before its end is still missing.
    if (!flags.canceled && !flags.disc_ejected) return flags.game_running || flags.modified;
  }
  // Whatever has ended this call of `watch` would end the next one immediately, so that comes only
  // after a pause.
  const RunFlags flags = condition_.Wait(platform::After(kPause), [](RunFlags now) {
    return !now.game_running || now.modified || OruUT::isShutdownRequested();
  });
  return flags.game_running;
}

// Stores the loci with the task. The fennox engine reports its changes one at a time, so they are
// stored in the right order.
void OruActFennoxBase::onChunkStatusChanged(const OruFennoxLocusList& status) {
  setValue(key::kFennoxEngineStatus, status);
}

// The run follows the game's wishes even if they can't be stored.
void OruActFennoxBase::onToDoListChanged() {
  onWishesChanged();
  setValue(key::kFennoxToDoList, engine_.getRealToDoList());
}

void OruActFennoxBase::onLanguageMaskChanged() {
  onWishesChanged();
  setValue(key::kFennoxLanguageMask, engine_.getLanguageMask());
}

void OruActFennoxBase::onInstallSpeedChanged(int32_t speed) {
  FollowInstallSpeed(speed_handler_, speed);
}

}  // namespace oru
