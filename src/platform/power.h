// Power of the disk and the USB port. Simulated: nothing of the host is switched.
//
// Device 0 is the USB port. Device 1 is the disk, whose status and suspend mode go through the USB
// control as well. The disk starts switched on, the USB port switched off.
#pragma once

#include <cstdint>

namespace platform {

enum PowerDevice : int32_t { kUsbPort = 0, kDisk = 1 };

// Status 1: the device works, which takes power as well. Mode 1: the device is suspended.
int32_t SetUsbStatus(int32_t device, int32_t status);
int32_t GetUsbStatus(int32_t device, int32_t* status);
int32_t SetUsbMode(int32_t device, int32_t mode);
int32_t GetUsbMode(int32_t device, int32_t* mode);
int32_t SetUsbPower(int32_t device, int32_t on);

int32_t SetDiskPower(int32_t on);
int32_t RequestDiskSmart();

struct PowerInfo {
  uint32_t value;
  uint8_t bytes[5];
};
int32_t GetPowerInfo(PowerInfo* info);

// For tests: from now on that call fails with `error`; 0 mends it.
enum class PowerCall {
  kSetUsbStatus,
  kGetUsbStatus,
  kSetUsbMode,
  kGetUsbMode,
  kSetUsbPower,
  kSetDiskPower,
  kRequestDiskSmart,
  kGetPowerInfo
};
void FailPowerCall(PowerCall call, int32_t error);

}  // namespace platform
