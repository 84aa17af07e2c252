#include "system/kernel/shutdown.h"

#include "base/mutex.h"
#include "platform/boot.h"
#include "platform/log.h"
#include "platform/try_again.h"
#include "system/kernel/error.h"

namespace {

// Held during a request, because the platform takes only one at a time.
base::Mutex request_lock;

// Makes the request before it does anything else, even before it prints a line. The main processor
// therefore boots whatever happens to this process afterwards. Nobody would repeat a request that
// Linux has refused, for example because it lacked memory, so it is tried again.
int32_t BootMain(uint32_t cause, uint16_t length, const void* data) {
  int32_t result = -platform::kBadAddress;
  if (data != nullptr || length == 0) {
    result = platform::TryAgain(
        [=] {
          return platform::BootMainProcessor(cause, {static_cast<const uint8_t*>(data), length});
        },
        [](int32_t refused) { return refused < 0; });
  }
  platform::Log("[ryx shutdown] boot MainSoC. (cause 0x%x, data 0x%08x %d byte)\n", cause,
                static_cast<uint32_t>(reinterpret_cast<uintptr_t>(data)), length);
  return result;
}

int32_t Request(int32_t howto, uint32_t cause, uint16_t length, const void* data) {
  switch (howto) {
    case KRO_KERNEL_SHUTDOWN_REBOOT:
      platform::Log("[ryx shutdown] reboot RYX.\n");
      return platform::RebootCoprocessor();
    case KRO_KERNEL_SHUTDOWN_BOOT_MAIN:
      return BootMain(cause, length, data);
    case KRO_KERNEL_SHUTDOWN_POWER_OFF:
      platform::Log("[ryx shutdown] power-off RYX.\n");
      return platform::HaltCoprocessor();
    default:
      return -platform::kInvalid;
  }
}

}  // namespace

int32_t kroKernelShutdown(int32_t howto, uint32_t wakeupCause) {
  return kroKernelShutdownEx(howto, wakeupCause, 0, nullptr);
}

int32_t kroKernelShutdownEx(int32_t howto, uint32_t wakeupCause, uint16_t dataLength,
                            const void* data) {
  const base::Lock hold(request_lock);
  const int32_t result = kernel::ResultOf(Request(howto, wakeupCause, dataLength, data));
  if (result < 0) {
    platform::Log("[ryx shutdown] Error (howto=%d, wakeup_cause=0x%x, ret=0x%x)\n", howto,
                  wakeupCause, result);
  }
  return result;
}

int32_t kroKernelReboot(int32_t howto) {
  const base::Lock hold(request_lock);
  const bool halts = (howto & (KRO_KERNEL_REBOOT_HALT | KRO_KERNEL_REBOOT_POWER_OFF)) != 0;
  return kernel::ResultOf(halts ? platform::HaltCoprocessor() : platform::RebootCoprocessor());
}
