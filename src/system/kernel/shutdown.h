// Boots the main processor, and reboots or halts the coprocessor, on which this process runs.
//
// While the console is in standby, a service can hand work to the main system only by booting the
// main processor and saying why. The request is written to the file boot_requests of the device
// (platform/boot.h).
//
// The functions may be called from any thread. They return the results that error.h describes.
#pragma once

#include <cstdint>

// What kroKernelShutdown does.
enum KroKernelShutdownMode : int32_t {
  KRO_KERNEL_SHUTDOWN_POWER_OFF = 0,  // halts the coprocessor and switches it off
  KRO_KERNEL_SHUTDOWN_BOOT_MAIN = 1,  // boots the main processor
  KRO_KERNEL_SHUTDOWN_REBOOT = 2,     // reboots the coprocessor
};

// Why the main processor is booted. The comment after each cause says which data the main system
// expects with it.
enum KroKernelWakeupCause : uint32_t {
  KRO_KERNEL_WAKEUP_NONE = 0,              // no data
  KRO_KERNEL_WAKEUP_COMPANION_VIEWER = 1,  // int32 user id
  KRO_KERNEL_WAKEUP_COMPANION = 2,         // int32 user id
  KRO_KERNEL_WAKEUP_REMOTE_PLAY = 4,       // int32 user id
  KRO_KERNEL_WAKEUP_UPDATE = 8,            // no data
  KRO_KERNEL_WAKEUP_REMOTE_DOWNLOAD = 16,  // int32 user id, char operation[32]
};

// Boots, reboots or halts a processor; `howto` is a KroKernelShutdownMode. If the main processor is
// booted, the call returns and this process keeps running. Rebooting or halting the coprocessor
// ends the process, so the call returns only if it fails. `wakeupCause` matters only when the main
// processor is booted.
int32_t kroKernelShutdown(int32_t howto, uint32_t wakeupCause);

// Does what kroKernelShutdown does, and hands `dataLength` bytes of data to the main system with
// the wake-up cause.
int32_t kroKernelShutdownEx(int32_t howto, uint32_t wakeupCause, uint16_t dataLength,
                            const void* data);

// The flags with which kroKernelReboot halts the coprocessor instead of rebooting it.
enum KroKernelRebootFlag : int32_t {
  KRO_KERNEL_REBOOT_HALT = 0x8,
  KRO_KERNEL_REBOOT_POWER_OFF = 0x4000
};

// Reboots the coprocessor, or halts it if `howto` has one of the flags above. Unlike
// kroKernelShutdown, it prints nothing.
int32_t kroKernelReboot(int32_t howto);
