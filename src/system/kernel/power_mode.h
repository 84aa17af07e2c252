// Power modes of the disk and the USB port, and the platform's power information. Results: error.h.
// Failures are printed with the tag "[pwrmgr]".
//
// Nothing is kept here: the mode is read from the hardware before each change. Callers that must
// not interleave changes hold a lock of their own.
#pragma once

#include <cstdint>

enum KroKernelPowerSelector : int32_t {
  KRO_KERNEL_POWER_SEL_HDD = 0,
  KRO_KERNEL_POWER_SEL_USB = 1,
};

enum KroKernelPowerMode : int32_t {
  KRO_KERNEL_POWER_MODE_OFF = 0,
  KRO_KERNEL_POWER_MODE_ON = 1,
  KRO_KERNEL_POWER_MODE_SUSPENDED = 2,  // the disk only
};

int32_t kroKernelGetPowerMode(int32_t selector, int32_t* mode);
int32_t kroKernelSetPowerMode(int32_t selector, int32_t mode);

struct KroKernelPowerInfo {
  uint32_t value;
  uint8_t byte0;
  uint8_t byte1;
  uint8_t byte2;
  uint8_t byte3;
  uint8_t byte4;
};

int32_t kroKernelGetPowerInfo(KroKernelPowerInfo* info);
