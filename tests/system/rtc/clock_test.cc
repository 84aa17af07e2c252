/*
 * Tests the clock that can be set, its view in local time, and the network time, which comes from
 * the hardware clock and an offset in the registry. The tests move time on or fake the state of
 * the hardware through the platform functions and then read the result through kroRtc calls. As
 * time goes on during a test, readings are compared with a range or only by the hour. Errors of
 * the network time are checked by their printed text as well as by their code.
 */
#include "platform/clock.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/errors.h"
#include "support/device_settings.h"
#include "support/output.h"
#include "system/kernel/error.h"
#include "system/regmgr/regmgr.h"
#include "system/rtc/dates.h"

namespace {

using testing::AllOf;
using testing::Ge;
using testing::HasSubstr;
using testing::Le;

class Clock : public DeviceTest {
 protected:
  void StartWithSettings(const std::string& settings) {
    // The settings are written first, so that they are in place when the registry starts.
    WriteSettings(device_, settings);
    kroRegMgrModuleStart();
  }

  // Returns the result of kroRtcGetCurrentNetworkTick and what it has printed.
  std::pair<int32_t, std::string> NetworkTick(KroRtcTick* tick) {
    // CapturedOutput returns only the text, so the lambda passes the result out through this
    // variable.
    int32_t result = 0;
    const std::string output = CapturedOutput([&] { result = kroRtcGetCurrentNetworkTick(tick); });
    return {result, output};
  }
};

KroRtcTick HardwareTick() {
  platform::RtcTime time;
  EXPECT_EQ(platform::GetRtcTime(&time), 0);
  // Brings seconds and nanoseconds since 1970 to ticks since the year 1: 1 s and 2,500 ns give
  // k1970 + 1,000,002.
  return k1970 + time.seconds * kSecond + time.nanoseconds / 1000;
}

TEST_F(Clock, RunsOnFromWhereItIsSet) {
  EXPECT_EQ(kroRtcSetCurrentTick(&k2013), 0);
  platform::PassTime(std::chrono::hours(24));
  KroRtcTick now;
  EXPECT_EQ(kroRtcGetCurrentTick(&now), 0);
  // The hour of leeway is for the time that the test itself takes.
  EXPECT_THAT(now, AllOf(Ge(k2013 + 24 * kHour), Le(k2013 + 25 * kHour)));

  const KroRtcTick before_1970 = k1970 - 1;
  EXPECT_EQ(kroRtcSetCurrentTick(&before_1970), KRO_RTC_ERROR_RANGE);
}

TEST_F(Clock, LocalTimeIsTheKernelsZone) {
  // The zone of -540 minutes and the 60 of daylight saving add up to -480, which is the -8 hours
  // below.
  kroRtcSetConf(0, 0, -540, 60);
  KroRtcTick local;
  KroRtcTick utc;
  EXPECT_EQ(kroRtcConvertUtcToLocalTime(&k2013, &local), 0);
  EXPECT_EQ(local, k2013 - 8 * kHour);
  EXPECT_EQ(kroRtcConvertLocalTimeToUtc(&local, &utc), 0);
  EXPECT_EQ(utc, k2013);

  // The RFC 2822 text has 31 characters, so with its final null it just fills this array.
  char text[32];
  EXPECT_EQ(kroRtcFormatRFC2822LocalTime(text, &k2013), 0);
  EXPECT_STREQ(text, "Tue, 09 Jul 2013 04:34:56 -0800");
  EXPECT_EQ(kroRtcFormatRFC3339LocalTime(text, &k2013), 0);
  EXPECT_STREQ(text, "2013-07-09T04:34:56.00-08:00");

  kroRtcSetCurrentTick(&k2013);
  KroRtcDateTime now;
  EXPECT_EQ(kroRtcGetCurrentClockLocalTime(&now), 0);
  EXPECT_EQ(now.hour, 4);
  // The offset is given in minutes and replaces the kernel's zone: 12:34 UTC plus nine hours is
  // 21:34.
  EXPECT_EQ(kroRtcGetCurrentClock(&now, 540), 0);
  EXPECT_EQ(now.hour, 21);
}

TEST_F(Clock, NetworkTimeFollowsTheHardwareClock) {
  StartWithSettings("NetworkTimeOffset = -3600\n");
  kroRtcSetCurrentTick(&k2013);  // what the user sets changes nothing here
  const KroRtcTick before = HardwareTick();
  KroRtcTick tick = 0;
  EXPECT_EQ(NetworkTick(&tick), std::pair(0, std::string()));
  // The hardware clock is read before and after the call, and the network time must lie between
  // the two readings, both moved back by the 3,600 seconds of the setting.
  EXPECT_THAT(tick, AllOf(Ge(before - kHour), Le(HardwareTick() - kHour)));

  tick = 7;
  // The call itself succeeds here, but the status alone makes the network time fail with an
  // input/output error.
  platform::SetRtcState(0, 0xfe);
  EXPECT_EQ(NetworkTick(&tick),
            std::pair(kroKernelError(platform::kInputOutput),
                      std::string("[RTC] ERR: kroRtcGetCurrentNetworkTick ryx_rtc_get_time() "
                                  "ret:0x0, nvs_rtc_status:0xfe\n")));
  // Now the call fails too, and its own error decides the result. It is negative here but printed
  // as a positive number.
  platform::SetRtcState(-platform::kBusy, 1);
  EXPECT_EQ(NetworkTick(&tick),
            std::pair(kroKernelError(platform::kBusy),
                      std::string("[RTC] ERR: kroRtcGetCurrentNetworkTick ryx_rtc_get_time() "
                                  "ret:0x10, nvs_rtc_status:0x1\n")));
  EXPECT_EQ(tick, 7u);
  EXPECT_EQ(kroRtcGetCurrentNetworkTick(nullptr), kroKernelError(platform::kInvalid));
}

TEST_F(Clock, NetworkTimeNeedsItsSetting) {
  KroRtcTick tick;
  // The registry hasn't been started yet, so the offset can't be read.
  const auto [result, log] = NetworkTick(&tick);
  EXPECT_EQ(result, kroKernelError(6));
  EXPECT_THAT(log, HasSubstr("[RTC] ERR: kroRtcGetCurrentNetworkTick "
                             "kroRtcGetRegDateNetworkOffset() Fail :6\n"));

  // A setting that couldn't be read is looked for again in the next call.
  StartWithSettings("NetworkTimeOffset = 0x7fffffffffffffff\n");
  EXPECT_EQ(NetworkTick(&tick),
            std::pair(kroKernelError(5),
                      std::string("[RTC] ERR: kroRtcGetCurrentNetworkTick registry network time "
                                  "offset is invalid (offset=0x7fffffffffffffff)\n")));
}

}  // namespace
