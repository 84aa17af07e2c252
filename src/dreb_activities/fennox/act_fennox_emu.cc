#include "dreb_activities/fennox/act_fennox_emu.h"

#include "dreb/task_types/keys.h"
#include "platform/log.h"

namespace oru {

int32_t OruActFennoxEmu::preProcess() {
  if (!fennox_task_.hasFennox()) {
    platform::Log("[DREB] ERROR [1006][34]\n");
    return kFailed;
  }
  uint64_t mask = 0;
  int32_t result = getValue(key::kFennoxLanguageMask, mask);
  if (result >= 0) result = fennox_task_.setLanguageMask(mask);
  if (result >= 0) result = speed_handler_.Initialize();
  if (result < 0) return result;
  return fennox_task_.WithFennox([this](OruFennox& engine) {
    engine.addListener(this);
    return 0;
  });
}

int32_t OruActFennoxEmu::mainProcess() {
  while (!cancel_.IsCanceled()) {
    if (const int32_t error = speed_handler_.DoSuspend(); error < 0) return error;
  }
  return kCanceled;
}

void OruActFennoxEmu::postProcess() {
  fennox_task_.WithFennox([this](OruFennox& engine) {
    engine.removeListener(this);
    return 0;
  });
  speed_handler_.Finalize();
}

}  // namespace oru
