// Decides when the disk is on, with its two partitions mounted. The disk sleeps most of the time,
// because that saves power. A module that needs files holds the disk while it works with them; use
// DiskHold (disk_hold.h) for that. The first holder switches the disk on. When nobody has held it
// for 31 seconds, Update switches it off.
#pragma once

#include <cstdint>

#include "base/thread_annotations.h"
#include "common_lib/qam/thread/mutex.h"

class PowerControl {
 public:
  PowerControl() = delete;

  // Switches the power of the USB port on or off, as the setting UsbPower says. The module table
  // calls this when the process starts.
  static int32_t Init();
  // Does nothing.
  static int32_t Term();

  // Holds the disk for a module, and mounts it if it isn't mounted yet. The module must call
  // ReleaseHDD as often as this function. Returns how many times the module holds the disk now, or
  // -1 if it has no name or if there are 64 other modules. Two names are the same if their first 31
  // characters are.
  //
  // The result doesn't show whether the disk could be mounted. If it couldn't, the module won't
  // find its files.
  //
  // May be called from any thread. Waits while another thread mounts or unmounts the disk, which
  // can take a minute if the disk doesn't answer.
  static int32_t AcquireHDD(const char* moduleName);

  // Undoes one call of AcquireHDD. Returns how many times the module still holds the disk, or -1 if
  // it didn't hold it. May be called from any thread, and can wait as long as AcquireHDD.
  static int32_t ReleaseHDD(const char* moduleName);

  // Switches the disk off if nobody has held it for 31 seconds, prints a status report at the first
  // call and then once a minute, and runs the test that the setting StandbyTestPattern asks for.
  // Only the main loop calls this, once a second.
  static void Update();

  // Prints a status report: the time, the power of the USB port, and who holds the disk.
  static int32_t ReportStatus();

  // Unmounts the disk and switches it off at once, unless somebody holds it. Returns 0 or the
  // failure.
  static int32_t UnmountHddIfPossible();

  // Keeps the disk on from now on. The main function calls this when the process ends, before it
  // boots the main processor.
  static int32_t PrepareShutdown();

 private:
  // How many times one module holds the disk. A slot without a name is free. Once a slot has a
  // name, it keeps that name until the process ends.
  struct ModuleSlot {
    char name[32];
    int32_t refCount;
  };

  static ModuleSlot* FindSlot(const char* module_name) REQUIRES(gMutex);
  // Returns how many times all modules together hold the disk.
  static int32_t get_sum_of_ref_count() REQUIRES(gMutex);
  static int32_t mount_hdd() REQUIRES(gMutex);
  static int32_t unmount_hdd() REQUIRES(gMutex);
  static void PrintStatus() REQUIRES(gMutex);
  // Boots the main processor again and again, if the setting StandbyTestPattern asks for it.
  static void uptest_accelerated_test(int64_t uptimeSeconds) REQUIRES(gMutex);

  static qam::thread::Mutex gMutex;
  static ModuleSlot gModuleTable[64] GUARDED_BY(gMutex);
  static bool gIsUSBCharging GUARDED_BY(gMutex);
  static bool gIsShutdownOnGoing GUARDED_BY(gMutex);
  // When Update last saw that somebody held the disk, in seconds since the start of the process.
  static int64_t gLastActivity GUARDED_BY(gMutex);
  // When Update last printed a status report, in seconds since the start of the process.
  static int64_t gLastStatusReport GUARDED_BY(gMutex);
  // When uptest_accelerated_test last printed a line, in seconds since the start of the process.
  static int64_t gLastTestPrint GUARDED_BY(gMutex);
};
