// Creates the activities, which do the work of the transfer engine's tasks. The engine itself has
// none. A program that starts the engine's executors passes this factory to it first. The core
// process doesn't do that, but lab/main_system does:
//
//   manager->SetActivityFactory(oru::CreateActivity);
//   manager->StartExecutors();
#pragma once

#include <memory>

#include "dreb/engine/act.h"

namespace oru {

// Returns null if there is no activity for the task. Throws std::bad_alloc if there is no memory.
std::unique_ptr<OruAct> CreateActivity(OruTask& task);

}  // namespace oru
