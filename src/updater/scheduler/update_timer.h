// Runs a round of checks every day, at a random moment between 04:00 and 06:00 local time. It
// announces that moment as an event.
//
// The setting UpdateTimer changes this for tests: if it is a positive number of seconds other than
// one day, the timer waits for that time before each round and announces nothing.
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

// Chooses the moment of the next check between 04:00 and 06:00: today, or tomorrow if it is already
// past 06:00 or today's check has run. `draw` is a random number, which decides how far into the
// remaining time the moment lies (0: at its beginning). All times are local.
KroRtcTick ChooseMoment(KroRtcTick now, KroRtcTick last_check, uint32_t draw);

class UpdateTimer {
 public:
  // `events` must live longer than the timer.
  UpdateTimer(CheckCalls calls, CallbackSlot& events);
  ~UpdateTimer() { Finalize(); }

  // Starts the timer's thread, which then waits for Release.
  int32_t Initialize();
  // Lets the thread begin. This is called when there is a listener for its first announcement.
  void Release();
  // Cancels a round that is running, and ends the thread.
  void Finalize();

  // Returns the moment of the next check in local time, or 0 if none is chosen.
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
  KroRtcTick last_check_ = 0;  // when the last round ended; only the thread uses it
  std::mt19937 random_;        // only the thread uses it
  platform::Thread thread_;
};

}  // namespace kro::Updater::Scheduler
