#include "system/kernel/power_mode.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/power.h"
#include "support/output.h"
#include "system/kernel/error.h"

namespace {

using enum platform::PowerCall;
using platform::PowerCall;

constexpr int32_t kDisk = KRO_KERNEL_POWER_SEL_HDD;
constexpr int32_t kUsb = KRO_KERNEL_POWER_SEL_USB;
constexpr int32_t kOff = KRO_KERNEL_POWER_MODE_OFF;
constexpr int32_t kOn = KRO_KERNEL_POWER_MODE_ON;
constexpr int32_t kSuspended = KRO_KERNEL_POWER_MODE_SUSPENDED;

constexpr PowerCall kChangingCalls[] = {kSetUsbStatus, kSetUsbMode, kSetUsbPower, kSetDiskPower,
                                        kRequestDiskSmart};

struct Outcome {
  int32_t result;
  std::string output;
  bool operator==(const Outcome&) const = default;
};

std::ostream& operator<<(std::ostream& stream, const Outcome& outcome) {
  return stream << std::hex << outcome.result << " \"" << outcome.output << '"';
}

template <typename Call>
Outcome Capture(Call call) {
  int32_t result = 0;
  const std::string output = CapturedOutput([&] { result = call(); });
  return {result, output};
}

Outcome Set(int32_t selector, int32_t mode) {
  return Capture([=] { return kroKernelSetPowerMode(selector, mode); });
}

int32_t ModeOf(int32_t selector) {
  int32_t mode = -1;
  EXPECT_EQ(kroKernelGetPowerMode(selector, &mode), 0);
  return mode;
}

void Enter(int32_t selector, int32_t mode) {
  if (mode == kSuspended) Enter(selector, kOn);
  EXPECT_EQ(Set(selector, mode).result, 0);
  EXPECT_EQ(ModeOf(selector), mode);
}

int32_t NumberFor(PowerCall call) { return 100 + static_cast<int32_t>(call); }

Outcome FailureOf(PowerCall call) {
  const char* const names[] = {"usb_set_status", "usb_get_status",    "usb_set_mode",
                               "usb_get_mode",   "usb_set_power",     "hdd_set_power",
                               "hdd_req_smart",  "sys_get_power_info"};
  char line[100];
  snprintf(line, sizeof line, "[pwrmgr] Error ryx_%s. (errno=0x%x)\n",
           names[static_cast<int>(call)], static_cast<unsigned>(NumberFor(call)));
  return {kroKernelError(NumberFor(call)), line};
}

// At first all calls to the platform fail. Each time one has failed, it is made to work, and the
// mode is changed again. The failures therefore show which calls a change makes and in which order,
// and that it stops at the first failure.
TEST(PowerModeTest, TransitionsMakeTheirCallsInOrderAndStopAtAFailure) {
  const struct {
    int32_t selector, from, to;
    std::vector<PowerCall> calls;
  } transitions[] = {
      {kDisk, kOff, kOff, {}},
      {kDisk, kOff, kOn, {kSetDiskPower, kSetUsbStatus}},
      {kDisk, kOn, kOff, {kRequestDiskSmart, kSetUsbStatus, kSetDiskPower}},
      {kDisk, kOn, kOn, {}},
      {kDisk, kOn, kSuspended, {kSetUsbMode}},
      {kDisk, kSuspended, kOn, {kSetUsbMode}},
      {kDisk, kSuspended, kSuspended, {}},
      {kUsb, kOff, kOff, {kSetUsbPower}},
      {kUsb, kOff, kOn, {kSetUsbPower, kSetUsbStatus}},
      {kUsb, kOn, kOff, {kSetUsbStatus, kSetUsbPower}},
      {kUsb, kOn, kOn, {kSetUsbPower}},
  };
  for (const auto& [selector, from, to, calls] : transitions) {
    SCOPED_TRACE(testing::Message() << "device " << selector << ": " << from << " to " << to);
    for (size_t failing = 0; failing <= calls.size(); ++failing) {
      Enter(selector, from);
      for (PowerCall call : kChangingCalls) platform::FailPowerCall(call, NumberFor(call));
      for (size_t i = 0; i < failing; ++i) platform::FailPowerCall(calls[i], 0);
      EXPECT_EQ(Set(selector, to), failing < calls.size() ? FailureOf(calls[failing]) : Outcome{});
      for (PowerCall call : kChangingCalls) platform::FailPowerCall(call, 0);
    }
    EXPECT_EQ(ModeOf(selector), to);
  }
}

TEST(PowerModeTest, RefusesWhatADeviceCannotDo) {
  constexpr int32_t kRefused = base::ErrorCode(0x8002000e);
  constexpr int32_t kInvalid = base::ErrorCode(0x80020016);
  const Outcome no_disk_change = {kRefused, "[pwrmgr] Error can not transition hdd power mode.\n"};
  const Outcome no_usb_change = {kRefused, "[pwrmgr] Error can not transition usb power mode.\n"};
  Enter(kDisk, kOff);
  EXPECT_EQ(Set(kDisk, kSuspended), no_disk_change);
  Enter(kDisk, kSuspended);
  EXPECT_EQ(Set(kDisk, kOff), no_disk_change);
  EXPECT_EQ(ModeOf(kDisk), kSuspended);
  for (int32_t mode : {kOff, kOn}) {
    Enter(kUsb, mode);
    EXPECT_EQ(Set(kUsb, kSuspended), no_usb_change);
  }

  for (int32_t mode : {-1, 3}) EXPECT_EQ(Set(kDisk, mode), (Outcome{kInvalid, ""}));
  EXPECT_EQ(Set(2, kOn), (Outcome{kInvalid, "[pwrmgr] Invalid parameter. (sel=2)\n"}));
  int32_t mode;
  EXPECT_EQ(Capture([&] { return kroKernelGetPowerMode(-1, &mode); }),
            (Outcome{kInvalid, "[pwrmgr] Invalid parameter. (sel=-1)\n"}));
  EXPECT_EQ(Capture([] { return kroKernelGetPowerMode(kDisk, nullptr); }),
            (Outcome{kRefused, "[pwrmgr] Invalid parameter. (pwrmode=null)\n"}));
}

TEST(PowerModeTest, AnUnreadableModeIsReportedAndNothingIsSwitched) {
  const auto set_while_failing = [](int32_t selector, PowerCall call) {
    platform::FailPowerCall(call, 5);
    const Outcome outcome = Set(selector, kOff);
    platform::FailPowerCall(call, 0);
    return outcome;
  };
  constexpr int32_t kInputOutput = base::ErrorCode(0x80020005);
  const Outcome no_status = {kInputOutput,
                             "[pwrmgr] Error ryx_usb_get_status. (ret=0xffffffff, errno=0x5)\n"};
  const Outcome no_mode = {kInputOutput,
                           "[pwrmgr] Error ryx_usb_get_mode. (ret=0xffffffff, errno=0x5)\n"};
  Enter(kUsb, kOn);
  EXPECT_EQ(set_while_failing(kDisk, kGetUsbStatus), no_status);
  EXPECT_EQ(set_while_failing(kDisk, kGetUsbMode), no_mode);
  EXPECT_EQ(set_while_failing(kUsb, kGetUsbStatus), no_status);
  EXPECT_EQ(ModeOf(kDisk), kOn);
  EXPECT_EQ(ModeOf(kUsb), kOn);
}

TEST(PowerModeTest, PowerInformation) {
  KroKernelPowerInfo info;
  EXPECT_EQ(kroKernelGetPowerInfo(&info), 0);
  EXPECT_EQ(Capture([] { return kroKernelGetPowerInfo(nullptr); }),
            (Outcome{base::ErrorCode(0x8002000e), "[pwrmgr] Invalid parameter. (info=null)\n"}));
  platform::FailPowerCall(kGetPowerInfo, NumberFor(kGetPowerInfo));
  EXPECT_EQ(Capture([&] { return kroKernelGetPowerInfo(&info); }), FailureOf(kGetPowerInfo));
}

}  // namespace
