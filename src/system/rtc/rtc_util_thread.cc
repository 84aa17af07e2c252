#include <chrono>

#include "common_lib/frame/event_flag.h"
#include "common_lib/frame/instance.h"
#include "platform/named_thread.h"
#include "system/kernel/error.h"
#include "system/rtc/rtc_util.h"

namespace {

class ZoneWatch {
 public:
  int32_t Start() {
    kroRtcUtilUpdateConf();  // not left to the thread: the next services need local time at once
    return kroKernelError(thread_.Start("KroRtcUtilThread", [this] {
      while (!events_.Wait(kStop, platform::After(kBetweenLooks))) kroRtcUtilUpdateConf();
    }));
  }

  void Terminate() {
    events_.Set(kStop);
    thread_.Join();
  }

 private:
  static constexpr std::chrono::milliseconds kBetweenLooks{500};
  static constexpr uint64_t kStop = 1;

  frame::EventFlag events_;
  platform::Thread thread_;
};

constexpr frame::Refusals kRefusals = {.not_initialized = kroKernelError(platform::kNoProcess),
                                       .already_initialized = 0,
                                       .null_pointer = kroKernelError(platform::kBadAddress),
                                       .no_memory = kroKernelError(platform::kNoMemory)};
using TheZoneWatch = frame::Instance<ZoneWatch, kRefusals>;

}  // namespace

int32_t kroRtcUtilInitialize() {
  return TheZoneWatch::Init([](ZoneWatch& watch) { return watch.Start(); });
}

int32_t kroRtcUtilTerminate() { return TheZoneWatch::Term(kRefusals.not_initialized); }
