// Requests to boot the main processor, and to reboot or halt the coprocessor: the one way on which
// every service hands work to the main system. Safe from any thread; requests go one after the
// other. Results: error.h.
#pragma once

#include <cstdint>

enum KroKernelShutdownMode : int32_t {
  KRO_KERNEL_SHUTDOWN_POWER_OFF = 0,
  KRO_KERNEL_SHUTDOWN_BOOT_MAIN = 1,
  KRO_KERNEL_SHUTDOWN_REBOOT = 2,
};

// Why the main processor is booted, and the data block that goes with it.
enum KroKernelWakeupCause : uint32_t {
  KRO_KERNEL_WAKEUP_NONE = 0,              // no data
  KRO_KERNEL_WAKEUP_COMPANION_VIEWER = 1,  // int32 user id
  KRO_KERNEL_WAKEUP_COMPANION = 2,         // int32 user id
  KRO_KERNEL_WAKEUP_REMOTE_PLAY = 4,       // int32 user id
  KRO_KERNEL_WAKEUP_UPDATE = 8,            // no data
  KRO_KERNEL_WAKEUP_REMOTE_DOWNLOAD = 16,  // int32 user id, char operation[32]
};

// A boot request returns to its caller; the others end the process.
int32_t kroKernelShutdown(int32_t howto, uint32_t wakeupCause);
int32_t kroKernelShutdownEx(int32_t howto, uint32_t wakeupCause, uint16_t dataLength,
                            const void* data);

// The kernel's own call, which logs nothing: reboots the coprocessor, or with one of these flags
// halts it.
enum KroKernelRebootFlag : int32_t {
  KRO_KERNEL_REBOOT_HALT = 0x8,
  KRO_KERNEL_REBOOT_POWER_OFF = 0x4000
};
int32_t kroKernelReboot(int32_t howto);
