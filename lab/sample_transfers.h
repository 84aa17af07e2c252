// The transfers that lab/main_system can start. Each of them copies files between the device and
// the online service, which keeps its files in a folder.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "dreb/task_types/records.h"

namespace lab {

struct SampleTransfer {
  // A file that the device and the service both have when the transfer is done.
  struct Copy {
    const char* on_device;
    const char* at_service;
  };

  std::string_view name;
  KroDrebTaskType type;
  // Puts the files into the service's folder. Their contents are the same each time.
  void (*publish)();
  // Makes the files that the task needs on the device, and adds the task to the transfer engine,
  // which must be running.
  int32_t (*add_task)(KroDrebTaskId& id);
  // The files that the transfer copies. Each pair is equal when the transfer is done.
  std::vector<Copy> copies;
};

std::span<const SampleTransfer> SampleTransfers();

// Returns whether the device and the service have the same file.
bool IsEqual(const SampleTransfer::Copy& copy);

}  // namespace lab
