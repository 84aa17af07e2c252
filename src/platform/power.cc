/*
 * Keeps three numbers in memory for each of two devices and lets a caller plant an error for any
 * one call. The device calls go through With, which checks the device number, then looks for a
 * planted error and runs the action only if there is none, so a call that fails changes no state
 * and writes no output.
 */
#include "platform/power.h"

#include <atomic>

#include "platform/errors.h"

namespace platform {
namespace {

using State = std::atomic<int32_t>;

struct PoweredDevice {
  State power;
  State status;
  State mode;
};

PoweredDevice usb_port = {0, 0, 0};
PoweredDevice disk = {1, 1, 0};

// Indexed by PowerCall and sized from kGetPowerInfo, which must therefore stay the last
// enumerator. Errors are held as positive numbers; 0, the value at the start, lets the call
// succeed.
State failures[static_cast<int>(PowerCall::kGetPowerInfo) + 1];

int32_t Result(PowerCall call) { return -failures[static_cast<int>(call)]; }

// Does `action` with the device, unless the call was told to fail.
template <typename Action>
int32_t With(int32_t device, PowerCall call, Action action) {
  if (device != kUsbPort && device != kDisk) return -kNoDevice;
  const int32_t result = Result(call);
  if (result == 0) action(device == kUsbPort ? usb_port : disk);
  return result;
}

}  // namespace

int32_t SetUsbStatus(int32_t device, int32_t status) {
  return With(device, PowerCall::kSetUsbStatus, [=](PoweredDevice& it) { it.status = status; });
}

int32_t GetUsbStatus(int32_t device, int32_t* status) {
  // Without power the answer is 0, but the stored status stays, so it shows again once power
  // returns.
  return With(device, PowerCall::kGetUsbStatus,
              [=](const PoweredDevice& it) { *status = it.power == 0 ? 0 : it.status.load(); });
}

int32_t SetUsbMode(int32_t device, int32_t mode) {
  return With(device, PowerCall::kSetUsbMode, [=](PoweredDevice& it) { it.mode = mode; });
}

int32_t GetUsbMode(int32_t device, int32_t* mode) {
  return With(device, PowerCall::kGetUsbMode, [=](const PoweredDevice& it) { *mode = it.mode; });
}

int32_t SetUsbPower(int32_t device, int32_t on) {
  return With(device, PowerCall::kSetUsbPower, [=](PoweredDevice& it) { it.power = on; });
}

int32_t SetDiskPower(int32_t on) {
  return With(kDisk, PowerCall::kSetDiskPower, [=](PoweredDevice& it) { it.power = on; });
}

int32_t RequestDiskSmart() { return Result(PowerCall::kRequestDiskSmart); }

int32_t GetPowerInfo(PowerInfo* info) {
  *info = {};
  return Result(PowerCall::kGetPowerInfo);
}

void FailPowerCall(PowerCall call, int32_t error) { failures[static_cast<int>(call)] = error; }

}  // namespace platform
