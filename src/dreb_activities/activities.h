// What the transfer engine's tasks do when they run. The engine names no activity; whoever starts
// its executors hands it this factory:
//
//   manager->SetActivityFactory(oru::CreateActivity);
//   manager->StartExecutors();
#pragma once

#include <memory>

#include "dreb/engine/act.h"

namespace oru {

// Null for a task that has none. Without memory it throws std::bad_alloc.
std::unique_ptr<OruAct> CreateActivity(OruTask& task);

}  // namespace oru
