// Switches the power of the disk and of the USB port. The functions return the results that error.h
// describes, and print their failures with the tag "[pwrmgr]".
//
// Services don't call these functions to use the disk: they hold it (power_control/disk_hold.h).
//
// There is no lock here. Two threads must not change the power of one device at the same time.
#pragma once

#include <cstdint>

enum KroKernelPowerSelector : int32_t {
  KRO_KERNEL_POWER_SEL_HDD = 0,
  KRO_KERNEL_POWER_SEL_USB = 1,
};

enum KroKernelPowerMode : int32_t {
  KRO_KERNEL_POWER_MODE_OFF = 0,
  KRO_KERNEL_POWER_MODE_ON = 1,
  KRO_KERNEL_POWER_MODE_SUSPENDED = 2,  // only the disk can be suspended
};

// Asks the hardware for the power mode of the disk or of the USB port.
int32_t kroKernelGetPowerMode(int32_t selector, int32_t* mode);
// Switches the disk or the USB port on or off, or suspends the disk. A disk that is off can't be
// suspended, and a suspended disk can't be switched off: it has to be switched on first.
int32_t kroKernelSetPowerMode(int32_t selector, int32_t mode);

// What the hardware reports about the console's power. The meaning of the values isn't known here.
struct KroKernelPowerInfo {
  uint32_t value;
  uint8_t byte0;
  uint8_t byte1;
  uint8_t byte2;
  uint8_t byte3;
  uint8_t byte4;
};

int32_t kroKernelGetPowerInfo(KroKernelPowerInfo* info);
