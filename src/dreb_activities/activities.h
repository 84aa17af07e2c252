// Makes the activities, which do the work of the transfer engine's tasks. The engine itself knows
// none of them. A program that starts its executors hands it this factory. The core process does
// not, but lab/main_system does:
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
