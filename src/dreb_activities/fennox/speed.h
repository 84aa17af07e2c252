// Passes the install speed that a game has asked for to the speed handler.
#pragma once

#include <cstdint>

#include "dreb/fennox/context.h"

namespace oru {

inline void FollowInstallSpeed(OruFennoxInstallSpeedHandler& handler, int32_t speed) {
  if (speed == OruFennox::kSuspended) handler.Suspend();
  if (speed == OruFennox::kTrickle || speed == OruFennox::kFull) handler.Resume();
}

}  // namespace oru
