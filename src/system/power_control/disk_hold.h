// Keeps the disk on and mounted while a function works with files on it:
//
//   const DiskHold disk("Updater");
//   ... files in /user and /ryx_user can be opened until the end of this scope
#pragma once

#include "system/power_control/power_control.h"

class [[nodiscard]] DiskHold {
 public:
  // Switches the disk on and mounts it, if it isn't yet. That can take a minute. `module_name`
  // tells the log who holds the disk. It must outlive this object.
  explicit DiskHold(const char* module_name)
      : module_name_(module_name), held_(PowerControl::AcquireHDD(module_name) >= 0) {}
  ~DiskHold() {
    if (held_) PowerControl::ReleaseHDD(module_name_);
  }
  DiskHold(const DiskHold&) = delete;
  DiskHold& operator=(const DiskHold&) = delete;

  // Returns false if the disk can't be held, because 64 other modules have held it before.
  bool held() const { return held_; }

 private:
  const char* const module_name_;
  const bool held_;
};
