// Holds the disk in a module's name, from here to the end of the scope.
#pragma once

#include "system/power_control/power_control.h"

class [[nodiscard]] DiskHold {
 public:
  // `module_name` outlives this object.
  explicit DiskHold(const char* module_name)
      : module_name_(module_name), held_(PowerControl::AcquireHDD(module_name) >= 0) {}
  ~DiskHold() {
    if (held_) PowerControl::ReleaseHDD(module_name_);
  }
  DiskHold(const DiskHold&) = delete;
  DiskHold& operator=(const DiskHold&) = delete;

  // False when power control had no slot for the name.
  bool held() const { return held_; }

 private:
  const char* const module_name_;
  const bool held_;
};
