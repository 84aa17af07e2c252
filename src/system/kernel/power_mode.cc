#include "system/kernel/power_mode.h"

#include "platform/log.h"
#include "platform/power.h"
#include "system/kernel/error.h"

// The functions in this namespace return 0 or an error number. The public functions at the end of
// the file turn that into a result code (error.h).
namespace {

// Returns the error number in the result of a platform function, or 0. If the function failed, logs
// that under the name `call`.
int32_t ErrorOf(int32_t result, const char* call) {
  if (result >= 0) return 0;
  platform::Log("[pwrmgr] Error %s. (errno=0x%x)\n", call, -result);
  return -result;
}

// Does the same as ErrorOf, for functions that read something. Their log line also shows the
// result.
int32_t ReadErrorOf(int32_t result, const char* call) {
  if (result >= 0) return 0;
  platform::Log("[pwrmgr] Error %s. (ret=0x%x, errno=0x%x)\n", call, -1, -result);
  return -result;
}

int32_t SetStatus(int32_t device, int32_t status) {
  return ErrorOf(platform::SetUsbStatus(device, status), "ryx_usb_set_status");
}

int32_t SetDiskPower(int32_t on) {
  return ErrorOf(platform::SetDiskPower(on), "ryx_hdd_set_power");
}

int32_t SetDiskSuspended(int32_t suspended) {
  return ErrorOf(platform::SetUsbMode(platform::kDisk, suspended), "ryx_usb_set_mode");
}

int32_t SetUsbPower(int32_t on) {
  return ErrorOf(platform::SetUsbPower(platform::kUsbPort, on), "ryx_usb_set_power");
}

// The functions that change the power mode of the disk. Their names end in the old and the new
// mode: "Off", "Res" (resumed, which means on) or "Sus" (suspended). "Nop" does nothing, and "Out"
// refuses the change.

int32_t kroKernelHddPowerModeTransNop() { return 0; }

int32_t kroKernelHddPowerModeTransRes_Off() {
  int32_t error = ErrorOf(platform::RequestDiskSmart(), "ryx_hdd_req_smart");
  if (error == 0) error = SetStatus(platform::kDisk, 0);
  if (error == 0) error = SetDiskPower(0);
  return error;
}

int32_t kroKernelHddPowerModeTransOff_Res() {
  const int32_t error = SetDiskPower(1);
  return error == 0 ? SetStatus(platform::kDisk, 1) : error;
}

int32_t kroKernelHddPowerModeTransSus_Res() { return SetDiskSuspended(0); }
int32_t kroKernelHddPowerModeTransRes_Sus() { return SetDiskSuspended(1); }

int32_t kroKernelHddPowerModeTransOut() {
  platform::Log("[pwrmgr] Error can not transition hdd power mode.\n");
  return platform::kBadAddress;
}

// The functions that change the power mode of the USB port, named in the same way.

int32_t kroKernelUsbPowerModeTransOff_Off() { return SetUsbPower(0); }

int32_t kroKernelUsbPowerModeTransOn_Off() {
  const int32_t error = SetStatus(platform::kUsbPort, 0);
  return error == 0 ? SetUsbPower(0) : error;
}

int32_t kroKernelUsbPowerModeTransOff_On() {
  const int32_t error = SetUsbPower(1);
  return error == 0 ? SetStatus(platform::kUsbPort, 1) : error;
}

int32_t kroKernelUsbPowerModeTransOn_On() { return SetUsbPower(1); }

int32_t kroKernelUsbPowerModeTransOut() {
  platform::Log("[pwrmgr] Error can not transition usb power mode.\n");
  return platform::kBadAddress;
}

int32_t kroKernelGetPowerModeHdd(int32_t* mode) {
  *mode = KRO_KERNEL_POWER_MODE_OFF;
  int32_t status = 0;
  int32_t suspended = 0;
  int32_t error =
      ReadErrorOf(platform::GetUsbStatus(platform::kDisk, &status), "ryx_usb_get_status");
  if (error == 0) {
    error = ReadErrorOf(platform::GetUsbMode(platform::kDisk, &suspended), "ryx_usb_get_mode");
  }
  if (error == 0 && status == 1) {
    *mode = suspended == 1 ? KRO_KERNEL_POWER_MODE_SUSPENDED : KRO_KERNEL_POWER_MODE_ON;
  }
  return error;
}

int32_t kroKernelGetPowerModeUsb(int32_t* mode) {
  int32_t status = 0;
  const int32_t error =
      ReadErrorOf(platform::GetUsbStatus(platform::kUsbPort, &status), "ryx_usb_get_status");
  *mode = status == 1 ? KRO_KERNEL_POWER_MODE_ON : KRO_KERNEL_POWER_MODE_OFF;
  return error;
}

constexpr int32_t kModes = 3;
using Transition = int32_t (*)();

// The function that changes the disk's mode. The row is the mode that is wanted, the column the
// mode that the disk has. Their order is off, on, suspended.
constexpr Transition kHddTransitions[kModes][kModes] = {
    {
        kroKernelHddPowerModeTransNop,
        kroKernelHddPowerModeTransRes_Off,
        kroKernelHddPowerModeTransOut,
    },
    {
        kroKernelHddPowerModeTransOff_Res,
        kroKernelHddPowerModeTransNop,
        kroKernelHddPowerModeTransSus_Res,
    },
    {
        kroKernelHddPowerModeTransOut,
        kroKernelHddPowerModeTransRes_Sus,
        kroKernelHddPowerModeTransNop,
    },
};

// The function that changes the USB port's mode, in the order of kHddTransitions.
constexpr Transition kUsbTransitions[kModes][kModes] = {
    {
        kroKernelUsbPowerModeTransOff_Off,
        kroKernelUsbPowerModeTransOn_Off,
        kroKernelUsbPowerModeTransOut,
    },
    {
        kroKernelUsbPowerModeTransOff_On,
        kroKernelUsbPowerModeTransOn_On,
        kroKernelUsbPowerModeTransOut,
    },
    {
        kroKernelUsbPowerModeTransOut,
        kroKernelUsbPowerModeTransOut,
        kroKernelUsbPowerModeTransOut,
    },
};

struct Device {
  int32_t (*get_mode)(int32_t* mode);
  const Transition (*transitions)[kModes];
};

// The devices in the order of KroKernelPowerSelector.
constexpr Device kDevices[] = {
    {kroKernelGetPowerModeHdd, kHddTransitions},
    {kroKernelGetPowerModeUsb, kUsbTransitions},
};

// Returns null if there is no such device.
const Device* FindDevice(int32_t selector) {
  if (selector == KRO_KERNEL_POWER_SEL_HDD || selector == KRO_KERNEL_POWER_SEL_USB) {
    return &kDevices[selector];
  }
  platform::Log("[pwrmgr] Invalid parameter. (sel=%d)\n", selector);
  return nullptr;
}

}  // namespace

int32_t kroKernelGetPowerMode(int32_t selector, int32_t* mode) {
  if (mode == nullptr) {
    platform::Log("[pwrmgr] Invalid parameter. (pwrmode=null)\n");
    return kroKernelError(platform::kBadAddress);
  }
  const Device* device = FindDevice(selector);
  return kroKernelError(device == nullptr ? platform::kInvalid : device->get_mode(mode));
}

int32_t kroKernelSetPowerMode(int32_t selector, int32_t mode) {
  const Device* device = FindDevice(selector);
  if (device == nullptr) return kroKernelError(platform::kInvalid);
  int32_t current;
  if (const int32_t error = device->get_mode(&current); error != 0) return kroKernelError(error);
  if (mode < 0 || mode >= kModes) return kroKernelError(platform::kInvalid);
  return kroKernelError(device->transitions[mode][current]());
}

int32_t kroKernelGetPowerInfo(KroKernelPowerInfo* info) {
  if (info == nullptr) {
    platform::Log("[pwrmgr] Invalid parameter. (info=null)\n");
    return kroKernelError(platform::kBadAddress);
  }
  platform::PowerInfo reply;
  const int32_t error = ErrorOf(platform::GetPowerInfo(&reply), "ryx_sys_get_power_info");
  if (error != 0) return kroKernelError(error);
  const auto& bytes = reply.bytes;
  *info = {reply.value, bytes[0], bytes[1], bytes[2], bytes[3], bytes[4]};
  return 0;
}
