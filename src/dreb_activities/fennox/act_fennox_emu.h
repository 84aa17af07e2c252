// The activity of an emulated installation. It transfers nothing, and waits until it is cancelled.
//
// The task must already have a fennox engine (OruTaskFennox::setFennox). On this processor nobody
// sets one, so every run ends with kFailed.
#pragma once

#include <cstdint>

#include "dreb/engine/act.h"
#include "dreb/engine/tasks/task_fennox.h"
#include "dreb_activities/fennox/speed.h"

namespace oru {

class OruActFennoxEmu final : public OruAct, private IOruFennoxListener {
 public:
  explicit OruActFennoxEmu(OruTaskFennox& task) : OruAct(task), fennox_task_(task) {}

 private:
  int32_t preProcess() override;
  int32_t mainProcess() override;
  void postProcess() override;
  void onCancelled() override { speed_handler_.Cancel(); }

  void onChunkStatusChanged(const OruFennoxLocusList&) override {}
  void onToDoListChanged() override {}
  void onLanguageMaskChanged() override {}
  void onInstallSpeedChanged(int32_t speed) override { FollowInstallSpeed(speed_handler_, speed); }

  OruTaskFennox& fennox_task_;
  OruFennoxInstallSpeedHandler speed_handler_;
};

}  // namespace oru
