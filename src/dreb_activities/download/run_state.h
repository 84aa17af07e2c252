// The run states of a download, which show how far it has got. They are stored with the task, so
// that the next run can continue from there.
#pragma once

#include "dreb/task_types/records.h"

namespace oru::download {

constexpr KroDrebTaskRunState kNotStarted = 0;
constexpr KroDrebTaskRunState kTransferring = 2;
constexpr KroDrebTaskRunState kTransferred = 3;  // waits for the updater or the installer
constexpr KroDrebTaskRunState kComplete = 4;
constexpr KroDrebTaskRunState kHandedOver = 7;  // set by the updater

}  // namespace oru::download
