// The transfers that lab/main_system knows. Each has files at two ends: on the device, and in the
// folder that the online service serves and keeps uploads in.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "dreb/task_types/records.h"

namespace lab {

struct SampleTransfer {
  struct Copy {
    const char* on_device;
    const char* at_service;
  };

  std::string_view name;
  KroDrebTaskType type;
  // Gives the service its files. They are the same each time.
  void (*publish)();
  // Makes the task and the files that it begins with. The engine is started.
  int32_t (*add_task)(KroDrebTaskId& id);
  // Equal when the transfer is done.
  std::vector<Copy> copies;
};

std::span<const SampleTransfer> SampleTransfers();

bool IsEqual(const SampleTransfer::Copy& copy);

}  // namespace lab
