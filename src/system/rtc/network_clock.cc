// The time of the online service. It is computed from the battery-backed clock and the difference
// that the main system has measured and stored in the settings.
#include <atomic>

#include "platform/clock.h"
#include "platform/log.h"
#include "system/kernel/error.h"
#include "system/regmgr/regmgr.h"
#include "system/rtc/ticks.h"

namespace {

constexpr int64_t kNotSet = INT64_MAX;

// The setting, once it has been read. This needs no lock: every thread that reads the setting finds
// the same value, and stores it before it sets the flag.
std::atomic<int64_t> network_offset{0};
std::atomic<bool> has_network_offset{false};

}  // namespace

int32_t kroRtcGetRegDateNetworkOffset(int64_t* seconds) {
  *seconds = 0;
  if (!has_network_offset) {
    int64_t offset;
    if (kroRegMgrGetBin(setting::kNetworkTimeOffset, &offset, sizeof(offset)) != 0) {
      return platform::kNotConfigured;
    }
    network_offset = offset;
    has_network_offset = true;
  }
  *seconds = network_offset;
  return 0;
}

int32_t kroRtcGetCurrentNetworkTick(KroRtcTick* tick) {
  if (tick == nullptr) return kroKernelError(platform::kInvalid);

  platform::RtcTime now{};
  const int32_t error = -platform::GetRtcTime(&now);
  const bool valid = (now.status & 1) != 0;
  if (error != 0 || !valid) {
    platform::Log("[RTC] ERR: %s ryx_rtc_get_time() ret:0x%x, nvs_rtc_status:0x%x\n", __func__,
                  error, now.status);
    return kroKernelError(error != 0 ? error : platform::kInputOutput);
  }

  int64_t offset;
  if (const int32_t result = kroRtcGetRegDateNetworkOffset(&offset); result != 0) {
    platform::Log("[RTC] ERR: %s kroRtcGetRegDateNetworkOffset() Fail :%d\n", __func__, result);
    return kroKernelError(result);
  }
  if (offset == kNotSet) {
    platform::Log("[RTC] ERR: %s registry network time offset is invalid (offset=0x%llx)\n",
                  __func__, static_cast<unsigned long long>(offset));
    return kroKernelError(platform::kInputOutput);
  }
  *tick = rtc::Moved(rtc::TickOf(now.seconds, now.nanoseconds), offset, rtc::kSecond);
  return 0;
}
