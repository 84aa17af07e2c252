#include "system/power_control/disk.h"

#include <span>

#include "platform/log.h"
#include "system/kernel/error.h"
#include "system/kernel/mount.h"
#include "system/kernel/power_mode.h"

namespace disk {
namespace {

struct Partition {
  const char* path;
  const char* device;
  int32_t mount_flags;
  const char* described;  // the device and the flags, for the log
};

constexpr Partition kPartitions[] = {
    {"/user", "/dev/da0x13.crypt", 1, "KRO_KERNEL_MNT_PART_USER, MNT_RDONLY"},
    {"/ryx_user", "/dev/da0x14.crypt", 0, "KRO_KERNEL_MNT_PART_RYX_USER, 0"},
};

constexpr KroKernelMountOptions kWaitForDevice = {30'000, 0};

int32_t SetPower(KroKernelPowerMode mode) {
  const int32_t result = kroKernelSetPowerMode(KRO_KERNEL_POWER_SEL_HDD, mode);
  if (result < 0) {
    platform::Log(
        "[KroPowerControl] kroKernelSetPowerMode(KRO_KERNEL_POWER_SEL_HDD, "
        "KRO_KERNEL_POWER_MODE_%s) failed. ret = 0x%x\n",
        mode == KRO_KERNEL_POWER_MODE_ON ? "ON" : "OFF", result);
  }
  return result;
}

int32_t MountPartition(const Partition& partition) {
  const int32_t result = kroKernelMount("ufs", partition.path, partition.device,
                                        partition.mount_flags, &kWaitForDevice);
  if (result < 0) {
    platform::Log(
        "[KroPowerControl] kroKernelMount(\"ufs\", \"%s\", %s, NULL) failed. ret = 0x%x\n",
        partition.path, partition.described, result);
  }
  return result;
}

int32_t UnmountPartition(const Partition& partition) {
  const int32_t result = kroKernelUmount(partition.path, 0);
  // This means that the partition isn't mounted, because its mount failed.
  if (result == kroKernelError(platform::kInvalid)) return 0;
  if (result < 0) {
    platform::Log("[KroPowerControl] kroKernelUmount(\"%s\", 0) failed. ret = 0x%x\n",
                  partition.path, result);
  }
  return result;
}

bool IsOn() {
  int32_t mode = KRO_KERNEL_POWER_MODE_OFF;
  return kroKernelGetPowerMode(KRO_KERNEL_POWER_SEL_HDD, &mode) == 0 &&
         mode == KRO_KERNEL_POWER_MODE_ON;
}

}  // namespace

int32_t Mount() {
  int32_t mode = KRO_KERNEL_POWER_MODE_OFF;
  int32_t result = kroKernelGetPowerMode(KRO_KERNEL_POWER_SEL_HDD, &mode);
  if (result < 0) {
    platform::Log(
        "[KroPowerControl] kroKernelGetPowerMode(KRO_KERNEL_POWER_SEL_HDD) failed. ret = 0x%x\n",
        result);
  }
  if (mode == KRO_KERNEL_POWER_MODE_ON) return 0;

  if (const int32_t power = SetPower(KRO_KERNEL_POWER_MODE_ON); power < 0) result = power;
  for (const Partition& partition : kPartitions) {
    if (const int32_t mount = MountPartition(partition); mount < 0) result = mount;
  }
  return result;
}

int32_t Unmount() {
  int32_t mode;
  if (kroKernelGetPowerMode(KRO_KERNEL_POWER_SEL_HDD, &mode) == 0 &&
      mode == KRO_KERNEL_POWER_MODE_OFF) {
    return 0;
  }

  size_t unmounted = 0;
  int32_t result = 0;
  while (result >= 0 && unmounted < std::size(kPartitions)) {
    result = UnmountPartition(kPartitions[unmounted]);
    if (result >= 0) ++unmounted;
  }
  if (result >= 0) result = SetPower(KRO_KERNEL_POWER_MODE_OFF);
  if (result >= 0) return 0;

  // Mount() does nothing while the disk is on, so it wouldn't mount these partitions again.
  if (IsOn()) {
    for (const Partition& partition : std::span(kPartitions).first(unmounted)) {
      MountPartition(partition);
    }
  }
  return result;
}

}  // namespace disk
