// Decides when the disk is powered and its two partitions are mounted: while some module holds it,
// and 31 quiet seconds longer.
//
// A module brackets its work with files on the disk:
//
//   PowerControl::AcquireHDD("Updater");
//   ...
//   PowerControl::ReleaseHDD("Updater");
//
// Acquire and release are safe from any thread. They wait while another thread mounts or unmounts,
// which can take a minute when the disk does not answer.
#pragma once

#include <cstdint>

#include "base/thread_annotations.h"
#include "common_lib/qam/thread/mutex.h"

class PowerControl {
 public:
  PowerControl() = delete;

  // Rows of the module table.
  static int32_t Init();
  static int32_t Term();

  // The module's count after the call, or -1. Names are told apart by their first 31 characters. A
  // failed mount is printed and not returned: the module finds its files missing.
  static int32_t AcquireHDD(const char* moduleName);
  static int32_t ReleaseHDD(const char* moduleName);

  // Called by the main loop once a second, only there.
  static void Update();
  static int32_t ReportStatus();

  // Unmounts at once when nothing holds the disk.
  static int32_t UnmountHddIfPossible();
  // From now on the disk stays as it is.
  static int32_t PrepareShutdown();
};
