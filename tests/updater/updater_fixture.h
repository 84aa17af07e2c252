// Starts the libraries that the updater needs, on a device with the sample's settings.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "common_lib/json/json_manager.h"
#include "dreb/engine/dreb.h"
#include "net/libnet/library.h"
#include "support/code.h"
#include "support/sample_settings.h"
#include "support/stored_task.h"
#include "system/kernel/process.h"
#include "system/power_control/power_control.h"
#include "updater/documents.h"

// Starts them for a console of the region "us" that runs its checks daily.
inline void StartLowerFloors(const TestDevice& device, SettingChanges changes = {}) {
  changes.insert({{"ProductCode", "0x184"}, {"UpdateTimer", std::nullopt}});
  MakeSampleDevice(device, changes);
  kroKernelRyxInit();
  PowerControl::Init();
  PowerControl::AcquireHDD("Test");
  ASSERT_EQ(jsonInit(), 0);
  ASSERT_EQ(kroNetInit(), 0);
  const KroDrebInitParam param = {};
  ASSERT_EQ(kroDrebInit(&param), 0);
}

// Changes the device's settings. No other thread may read settings meanwhile.
inline void ChangeSettings(const TestDevice& device, SettingChanges changes) {
  changes.insert({"ProductCode", "0x184"});
  MakeSampleDevice(device, changes);
  kroKernelRyxInit();
}
