// Makes a round of checks every day, at a random moment between 04:00 and 06:00 local time, which
// it announces as an event. If the setting UpdateTimer has a positive number of seconds other than
// a day's, it waits that long before each round instead, and announces nothing.
#pragma once

#include <atomic>
#include <cstdint>
#include <random>

#include "common_lib/frame/event_flag.h"
#include "platform/named_thread.h"
#include "system/rtc/rtc.h"
#include "updater/events/callback_slot.h"
#include "updater/scheduler/update_trigger.h"

namespace kro::Updater::Scheduler {

// The moment that `draw`, as a share of 2^32, picks out of what is left of today's window; or out
// of tomorrow's, if today's is over or has had its check. All in local time.
KroRtcTick ChooseMoment(KroRtcTick now, KroRtcTick last_check, uint32_t draw);

class UpdateTimer {
 public:
  // `events` outlives the timer.
  UpdateTimer(CheckCalls calls, CallbackSlot& events);
  ~UpdateTimer() { Finalize(); }

  // Starts the thread, which does nothing before Release: its first announcement needs a listener.
  int32_t Initialize();
  void Release();
  // Ends the thread, and its round.
  void Finalize();

  // In local time; 0 while none is chosen.
  KroRtcTick next_check() const { return next_check_; }

 private:
  void CheckDaily();
  void CheckEvery(std::chrono::seconds interval);
  int32_t RenewNextCheck();
  bool AwaitNextCheck();
  bool Pause(std::chrono::microseconds time);

  UpdateTrigger trigger_;
  CallbackSlot& events_;
  frame::EventFlag orders_;
  std::atomic<KroRtcTick> next_check_ = 0;
  // The thread's own.
  KroRtcTick last_check_ = 0;  // when it ended
  std::mt19937 random_;
  platform::Thread thread_;
};

}  // namespace kro::Updater::Scheduler
