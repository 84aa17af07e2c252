/*
 * Defines the services of the process as rows of plain function pointers, which `main` walks from
 * top to bottom. Services whose functions do not fit that form get a small wrapper here.
 */
#include "shell/ryx_core/module_table.h"

#include "abstract_storage/module/storage_module.h"
#include "common_lib/json/json_manager.h"
#include "net/module/net_module.h"
#include "shell/ryx_core/dreb_module.h"
#include "shell/ryx_core/monitor.h"
#include "shell/ryx_core/wek_core.h"
#include "system/kernel/process.h"
#include "system/power_control/power_control.h"
#include "system/rtc/rtc_util.h"
#include "system/user_service/user_service.h"
#include "updater/core/updater_ryx.h"
#include "wake/device_discovery/device_discovery.h"
#include "wake/remote_play/remote_play.h"

namespace {

// Holds the disk while the services start. `main` releases it afterwards.
int32_t HoldDisk() {
  // Needs PowerControl, so its row stands after that of PowerControl::Init.
  PowerControl::AcquireHDD(kCoreModuleName);
  return 0;
}

// The table takes only functions without parameters, so this wrapper supplies the null argument.
int32_t StartUserService() { return kroUserServiceInitialize(nullptr); }

// The order of the rows is the order of the start. RyxCoreMonitor registers callbacks with the
// network and the updater, and follows both. A failed row is only logged by `main`, so later
// services start regardless.
constexpr Module kModules[] = {
    {"KernelRyxInit", kroKernelRyxInit, nullptr},
    {"PowerControl", PowerControl::Init, PowerControl::Term},
    {kCoreModuleName, HoldDisk, nullptr},
    {"RTC", kroRtcUtilInitialize, kroRtcUtilTerminate},
    {"UserService", StartUserService, kroUserServiceTerminate},
    {"Net", netInit, netTerm},
    {"WekCore", kroWekCoreInit, kroWekCoreTerm},
    {"JSON", jsonInit, nullptr},
    {"DREB", drebInit, drebTerm},
    {"Updater", kroUpdaterRyxInit, kroUpdaterRyxTerm},
    {"AbstractStorage", abstractStorageInit, abstractStorageTerm},
    {"RyxCoreMonitor", bymInit, bymTerm},
    {"DeviceDiscovery", kroDeviceDiscoveryInitialize, kroDeviceDiscoveryTerminate},
    {"YnPushReceive", ynPushRcvInit, ynPushRcvTerm},
};

}  // namespace

std::span<const Module> ModuleTable() { return kModules; }
