// The power of the disk and of the USB port. It is simulated: the calls change numbers in memory,
// and nothing on the host is switched. The disk starts switched on, the USB port switched off.
#pragma once

#include <cstdint>

namespace platform {

// The devices that the USB calls below accept. The disk is one of them.
enum PowerDevice : int32_t { kUsbPort = 0, kDisk = 1 };

// Enables a device (1) or disables it (0).
int32_t SetUsbStatus(int32_t device, int32_t status);
// Reads whether a device works: it does if it is enabled and has power.
int32_t GetUsbStatus(int32_t device, int32_t* status);
// Suspends a device (1) or resumes it (0).
int32_t SetUsbMode(int32_t device, int32_t mode);
// Reads whether a device is suspended.
int32_t GetUsbMode(int32_t device, int32_t* mode);
// Switches the power of a device on (1) or off (0).
int32_t SetUsbPower(int32_t device, int32_t on);

// Switches the disk's power on (1) or off (0).
int32_t SetDiskPower(int32_t on);
// Asks the disk for its report on its own health. The simulated disk has none, so nothing happens.
int32_t RequestDiskSmart();

struct PowerInfo {
  uint32_t value;
  uint8_t bytes[5];
};
// Fills `info` with zeros: the simulated hardware has nothing to report.
int32_t GetPowerInfo(PowerInfo* info);

// The calls in this header that FailPowerCall can make fail.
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
// Makes a call fail with `error`, a positive error number, until this is called again with 0. Only
// tests call this.
void FailPowerCall(PowerCall call, int32_t error);

}  // namespace platform
