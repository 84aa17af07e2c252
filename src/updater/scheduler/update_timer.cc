#include "updater/scheduler/update_timer.h"

#include <algorithm>

#include "platform/random.h"
#include "system/kernel/error.h"
#include "updater/update/console.h"

namespace kro::Updater::Scheduler {
namespace {

using namespace std::chrono_literals;
using Ticks = std::chrono::microseconds;

enum Order : uint64_t { kRelease = 1, kStop = 2 };

constexpr KroRtcTick kDay = Ticks(24h).count();
constexpr KroRtcTick kWindowOpens = Ticks(4h).count();
constexpr KroRtcTick kWindowCloses = Ticks(6h).count();
// While the timer waits, the clock may be set and the time zone may change. The timer therefore
// checks the clock this often.
constexpr Ticks kSlice = 60s;

int32_t GetLocalTime(KroRtcTick* local) {
  KroRtcTick utc;
  const int32_t result = kroRtcGetCurrentTick(&utc);
  return result != 0 ? result : kroRtcConvertUtcToLocalTime(&utc, local);
}

}  // namespace

KroRtcTick ChooseMoment(KroRtcTick now, KroRtcTick last_check, uint32_t draw) {
  const KroRtcTick midnight = now - now % kDay;
  KroRtcTick start = midnight + kWindowOpens;
  KroRtcTick end = midnight + kWindowCloses;
  if (now >= end || (now >= start && last_check >= start && last_check <= end)) {
    start += kDay;
    end += kDay;
  }
  start = std::max(start, now);
  return start + static_cast<KroRtcTick>(draw * 0x1p-32 * static_cast<double>(end - start));
}

// The random numbers don't depend on the time of day. Otherwise all consoles that come back after a
// power cut would choose the same moment, and ask the server at the same time.
UpdateTimer::UpdateTimer(CheckCalls calls, CallbackSlot& events)
    : trigger_(std::move(calls)), events_(events), random_(platform::RandomNumber()) {}

int32_t UpdateTimer::Initialize() {
  const std::chrono::seconds interval(IntegerSetting(setting::kUpdateTimer).value_or(0));
  const auto run = [this, interval] {
    orders_.Wait(kRelease | kStop);
    if (interval <= 0s || interval == 24h) {
      CheckDaily();
    } else {
      CheckEvery(interval);
    }
  };
  return kroKernelError(
      thread_.Start("Kro::Update::AutoUpdater", run, {.stack_size = 0x8000, .priority = 767}));
}

void UpdateTimer::Release() { orders_.Set(kRelease); }

void UpdateTimer::Finalize() {
  orders_.Set(kStop);
  trigger_.CancelCheck();
  thread_.Join();
}

void UpdateTimer::CheckDaily() {
  // If the clock can't be read, the loop pauses, or rounds would follow each other without a pause.
  for (bool clock_failed = false; Pause(clock_failed ? kSlice : 0s);) {
    clock_failed = RenewNextCheck() != 0;
    if (clock_failed || !AwaitNextCheck()) continue;
    trigger_.CheckUpdate(UpdateCheckTriggerType::kTimer);
    clock_failed = GetLocalTime(&last_check_) != 0;
  }
}

void UpdateTimer::CheckEvery(std::chrono::seconds interval) {
  while (Pause(interval)) trigger_.CheckUpdate(UpdateCheckTriggerType::kTimer);
}

int32_t UpdateTimer::RenewNextCheck() {
  KroRtcTick now;
  if (const int32_t result = GetLocalTime(&now)) return result;
  const KroRtcTick moment = ChooseMoment(now, last_check_, random_());
  KroUpsrvUpdateCheckCallbackEvent event = {};
  event.type = KRO_UPSRV_EVENT_NEXT_CHECK;
  if (const int32_t result = kroRtcConvertLocalTimeToUtc(&moment, &event.nextCheckTime)) {
    return result;
  }
  next_check_ = moment;
  events_.Deliver(event);
  return 0;
}

// Waits for the chosen moment. Returns false if the timer has to stop, or if it must choose another
// moment.
bool UpdateTimer::AwaitNextCheck() {
  for (;;) {
    Ticks slice = kSlice;
    if (KroRtcTick now; GetLocalTime(&now) == 0) {
      if (now > next_check_) return true;
      if (next_check_ - now > 2 * kDay) return false;  // the clock was set back, perhaps by years
      slice = std::min(slice, Ticks(next_check_ - now + 1));
    }
    if (!Pause(slice)) return false;
  }
}

// Waits for `time`. Returns false if the timer has to stop.
bool UpdateTimer::Pause(Ticks time) { return !orders_.Wait(kStop, platform::After(time)); }

}  // namespace kro::Updater::Scheduler
