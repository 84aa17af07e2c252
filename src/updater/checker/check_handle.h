// What a caller makes its checks with, one at a time. Other threads only cancel.
#pragma once

#include <optional>

#include "updater/checker/cancellation.h"
#include "updater/checker/game/patch_checker.h"

struct UpsrvUpdateChecker {
  kro::Updater::Checker::Cancellation cancellation;
  // If the last check was a game's.
  std::optional<kro::Updater::Checker::PatchChecker> patch_checker;
};
