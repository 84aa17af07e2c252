// How far a download has come. It is stored with the task, and the next run starts from it.
#pragma once

#include "dreb/task_types/records.h"

namespace oru::download {

constexpr KroDrebTaskRunState kNotStarted = 0;
constexpr KroDrebTaskRunState kTransferring = 2;
constexpr KroDrebTaskRunState kTransferred = 3;  // it waits for the updater or the installer
constexpr KroDrebTaskRunState kComplete = 4;
constexpr KroDrebTaskRunState kHandedOver = 7;  // set by the updater

}  // namespace oru::download
