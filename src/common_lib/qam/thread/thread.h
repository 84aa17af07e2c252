// A thread whose work a subclass supplies.
//
//   prepared (constructed) -> running (Start) -> finished (Run returned) -> joined -> destroyed
//
// An object runs at most once. The owner joins before it destroys: Run uses the subclass.
#pragma once

#include <pthread.h>

#include <atomic>
#include <cstdint>

#include "base/result.h"
#include "platform/named_thread.h"

namespace qam::thread {

constexpr int32_t kErrorAlreadyStarted = base::ErrorCode(0x80af0702);

class Thread {
 public:
  struct Option {
    uint32_t words[3] = {};
  };

  // `name` may be null. The option is accepted and not used.
  Thread(int32_t priority, uint32_t stack_size, const char* name, const Option* option);
  virtual ~Thread();
  Thread(const Thread&) = delete;
  Thread& operator=(const Thread&) = delete;

  // 0; kErrorAlreadyStarted; or the thread library's error number, and no thread runs, nor ever
  // will: later calls give the same.
  int32_t Start();
  // Waits until the thread has ended. Returns at once when there is none.
  void Join();

  // Asks Run to return: it polls IsCanceled.
  void Cancel();
  bool IsCanceled() const;
  // From a successful Start until Run has returned.
  bool IsAlive() const;

  pthread_t GetID() const;
  // 0 or the thread library's error number; 3 when the thread has ended.
  int32_t ChangePriority(int32_t priority);

  static void SetDefaultOption(const Option& option);

 protected:
  virtual void Run() = 0;

 private:
  const platform::Thread::Options options_;
  char name_[32];
  platform::Thread thread_;
  int32_t start_refusal_ = 0;
  std::atomic<bool> alive_{false};
  std::atomic<bool> canceled_{false};
  static Option default_option;
};

// Not at all for 0 and less.
void Sleep(int32_t ms);

}  // namespace qam::thread
