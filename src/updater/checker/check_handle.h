// The handle with which a caller runs its checks, one at a time. Other threads may only cancel it.
#pragma once

#include <optional>

#include "updater/checker/cancellation.h"
#include "updater/checker/game/patch_checker.h"

struct UpsrvUpdateChecker {
  kro::Updater::Checker::Cancellation cancellation;
  // The last check, if it was for patches. It is kept because its packages can still be queried.
  std::optional<kro::Updater::Checker::PatchChecker> patch_checker;
};
