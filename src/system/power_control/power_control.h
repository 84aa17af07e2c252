// Decides when the disk is powered and its two partitions are mounted: while some module holds it,
// and until 31 seconds after the last Update that saw a holder.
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

 private:
  // A slot keeps its name for the life of the process; one without a name is free.
  struct ModuleSlot {
    char name[32];
    int32_t refCount;
  };

  static ModuleSlot* FindSlot(const char* module_name) REQUIRES(gMutex);
  static int32_t get_sum_of_ref_count() REQUIRES(gMutex);
  static int32_t mount_hdd() REQUIRES(gMutex);
  static int32_t unmount_hdd() REQUIRES(gMutex);
  static void PrintStatus() REQUIRES(gMutex);
  static void uptest_accelerated_test(int64_t uptimeSeconds) REQUIRES(gMutex);

  static qam::thread::Mutex gMutex;
  static ModuleSlot gModuleTable[64] GUARDED_BY(gMutex);
  static bool gIsUSBCharging GUARDED_BY(gMutex);
  static bool gIsShutdownOnGoing GUARDED_BY(gMutex);
  // Seconds of uptime.
  static int64_t gLastActivity GUARDED_BY(gMutex);
  static int64_t gLastStatusReport GUARDED_BY(gMutex);
  static int64_t gLastTestPrint GUARDED_BY(gMutex);
};
