#include "system/power_control/power_control.h"

#include <algorithm>
#include <string_view>

#include "base/mutex.h"
#include "base/text.h"
#include "platform/log.h"
#include "system/kernel/power_mode.h"
#include "system/kernel/shutdown.h"
#include "system/kernel/time.h"
#include "system/power_control/disk.h"
#include "system/regmgr/regmgr.h"
#include "system/rtc/rtc.h"
#include "system/rtc/rtc_util.h"

namespace {

using Lock = base::Lock<qam::thread::Mutex>;

constexpr int64_t kQuietSeconds = 31;
constexpr int64_t kReportSeconds = 60;
constexpr int32_t kDefaultTestDelay = 90;

int64_t Uptime() {
  KroKernelTimespec now = {};
  kroKernelClockGettime(platform::kUptimeClock, &now);
  return now.seconds;
}

bool IsEmpty(const char* name) { return name == nullptr || *name == '\0'; }

}  // namespace

qam::thread::Mutex PowerControl::gMutex("KroPowerControl");
PowerControl::ModuleSlot PowerControl::gModuleTable[64];
bool PowerControl::gIsUSBCharging;
bool PowerControl::gIsShutdownOnGoing;
int64_t PowerControl::gLastActivity;
int64_t PowerControl::gLastStatusReport = -kReportSeconds;  // so the first Update prints a report
int64_t PowerControl::gLastTestPrint;

int32_t PowerControl::Init() {
  int32_t charging;
  if (kroRegMgrGetInt(setting::kUsbPower, &charging) < 0) return 0;

  const int32_t result =
      kroKernelSetPowerMode(KRO_KERNEL_POWER_SEL_USB,
                            charging != 0 ? KRO_KERNEL_POWER_MODE_ON : KRO_KERNEL_POWER_MODE_OFF);
  if (result < 0) {
    platform::Log(
        "[KroPowerControl] kroKernelSetPowerMode(KRO_KERNEL_POWER_SEL_USB, "
        "KRO_KERNEL_POWER_MODE_%s failed. ret = 0x%x\n",
        charging != 0 ? "ON" : "OFF", result);
  }
  Lock lock(gMutex);
  gIsUSBCharging = charging != 0 && result >= 0;
  return 0;
}

int32_t PowerControl::Term() { return 0; }

PowerControl::ModuleSlot* PowerControl::FindSlot(const char* module_name) {
  const std::string_view name =
      std::string_view(module_name).substr(0, sizeof(ModuleSlot::name) - 1);
  const auto slot = std::find_if(std::begin(gModuleTable), std::end(gModuleTable),
                                 [name](const ModuleSlot& s) { return s.name == name; });
  return slot == std::end(gModuleTable) ? nullptr : slot;
}

int32_t PowerControl::AcquireHDD(const char* moduleName) {
  if (IsEmpty(moduleName)) return -1;
  Lock lock(gMutex);
  ModuleSlot* slot = FindSlot(moduleName);
  if (slot == nullptr) {
    slot = FindSlot("");  // a free one
    if (slot == nullptr) return -1;
    base::CopyTerminated(slot->name, moduleName);
  }
  ++slot->refCount;
  platform::Log("[KroPowerControl] %s acquires HDD (refCount %d)\n", moduleName, slot->refCount);
  if (get_sum_of_ref_count() == 1) mount_hdd();
  return slot->refCount;
}

int32_t PowerControl::ReleaseHDD(const char* moduleName) {
  if (IsEmpty(moduleName)) return -1;
  Lock lock(gMutex);
  ModuleSlot* slot = FindSlot(moduleName);
  if (slot == nullptr || slot->refCount == 0) return -1;
  --slot->refCount;
  platform::Log("[KroPowerControl] %s releases HDD (refCount %d)\n", moduleName, slot->refCount);
  return slot->refCount;
}

int32_t PowerControl::get_sum_of_ref_count() {
  int32_t sum = 0;
  for (const ModuleSlot& slot : gModuleTable) sum += slot.refCount;
  return sum;
}

int32_t PowerControl::mount_hdd() { return disk::Mount(); }

int32_t PowerControl::unmount_hdd() { return gIsShutdownOnGoing ? 0 : disk::Unmount(); }

void PowerControl::Update() {
  Lock lock(gMutex);
  const int64_t now = Uptime();
  if (get_sum_of_ref_count() > 0) {
    gLastActivity = now;
  } else if (now - gLastActivity >= kQuietSeconds) {
    unmount_hdd();
  }
  if (now - gLastStatusReport >= kReportSeconds) {
    PrintStatus();
    gLastStatusReport = now;
  }
  uptest_accelerated_test(now);
}

int32_t PowerControl::ReportStatus() {
  Lock lock(gMutex);
  PrintStatus();
  return 0;
}

void PowerControl::PrintStatus() {
  int32_t zone = 0;
  kroRegMgrGetInt(setting::kTimeZone, &zone);
  KroRtcTick now = 0;
  kroRtcGetCurrentTick(&now);
  char date[32] = {};
  kroRtcFormatRFC2822(date, &now, kroRtcUtilGetTimeZoneOffsetTime(zone));

  platform::Log("[KroPowerControl] Periodic Status Report: %s\n", date);
  platform::Log("[KroPowerControl]  USB Charging: %s\n", gIsUSBCharging ? "on" : "off");
  platform::Log("[KroPowerControl]  HDD Mounting: %s\n", get_sum_of_ref_count() > 0 ? "on" : "off");
  for (const ModuleSlot& slot : gModuleTable) {
    if (slot.refCount > 0) {
      platform::Log("[KroPowerControl]   module: %s, refCount: %d\n", slot.name, slot.refCount);
    }
  }
}

void PowerControl::uptest_accelerated_test(int64_t uptimeSeconds) {
  int32_t pattern;
  if (kroRegMgrGetInt(setting::kStandbyTestPattern, &pattern) < 0 || pattern == 0) return;
  int32_t delay;
  if (kroRegMgrGetInt(setting::kStandbyTestDelay, &delay) < 0 || delay < 0) {
    delay = kDefaultTestDelay;
  }

  if (pattern > 0 && uptimeSeconds > gLastTestPrint) {
    const auto left = static_cast<unsigned long long>(std::max<int64_t>(delay - uptimeSeconds, 0));
    platform::Log("[StandbyAcceleratedTest] State transition in %llu seconds (Pattern#%d)\n", left,
                  pattern);
    gLastTestPrint = uptimeSeconds;
  }
  if (uptimeSeconds <= delay) return;
  if (pattern == 4) {
    kroKernelShutdown(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_NONE);
  } else if (pattern == 2 || pattern == 3) {
    kroKernelShutdown(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_REMOTE_DOWNLOAD);
  }
}

int32_t PowerControl::UnmountHddIfPossible() {
  Lock lock(gMutex);
  return get_sum_of_ref_count() == 0 ? unmount_hdd() : 0;
}

int32_t PowerControl::PrepareShutdown() {
  Lock lock(gMutex);
  gIsShutdownOnGoing = true;
  return 0;
}
