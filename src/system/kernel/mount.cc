/*
 * Mounts and unmounts file systems through platform/, if asked after waiting for the device to
 * appear. The wait polls with kroKernelStat and sleeps in between, so it blocks the calling
 * thread.
 */
#include "system/kernel/mount.h"

#include "platform/file.h"
#include "platform/log.h"
#include "system/kernel/error.h"
#include "system/kernel/file.h"
#include "system/kernel/time.h"

namespace {

// Waits until the device exists and returns 0, or -1 if the time has run out.
int32_t kroKerneWaitUntilExistDev(const char* path, int64_t timeout_us, uint32_t interval_us) {
  struct stat status;
  // Any failure of kroKernelStat counts as "not there yet". With 250 ms and an interval of 100 ms,
  // it checks four times and sleeps three times, 300 ms in all.
  while (kroKernelStat(path, &status) != 0) {
    if (timeout_us <= 0) return -1;
    kroKernelUsleep(interval_us);
    timeout_us -= interval_us;
  }
  return 0;
}

}  // namespace

int32_t kroKernelMount(const char* fstype, const char* fspath, const char* from, int32_t flags,
                       const KroKernelMountOptions* options) {
  if (fstype == nullptr || fspath == nullptr || from == nullptr) {
    platform::Log("[mount] Invalid parameter. (null pointer)\n");
    return kroKernelError(platform::kInvalid);
  }
  constexpr uint32_t kPollIntervalUs = 100'000;
  // Without options, or with a wait of 0, the mount is tried at once.
  if (options != nullptr && options->waitForDeviceMs != 0 &&
      kroKerneWaitUntilExistDev(from, int64_t{options->waitForDeviceMs} * 1000, kPollIntervalUs) !=
          0) {
    return kroKernelError(platform::kTimedOut);
  }
  return kernel::ResultOf(platform::Mount(fspath, from, flags));
}

int32_t kroKernelUmount(const char* path, int32_t flags) {
  return kernel::ResultOf(platform::Unmount(path, flags));
}
