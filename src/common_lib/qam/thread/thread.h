// The framework's (qam) thread class. A subclass does the work in its function Run. Our own new
// code uses platform::Thread (platform/named_thread.h) instead.
//
// The owner calls Start once. Before it destroys the object it must call Join, because until then
// Run may still use the members of the subclass.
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

  // `name` may be null. The option isn't used.
  Thread(int32_t priority, uint32_t stack_size, const char* name, const Option* option);
  virtual ~Thread();
  Thread(const Thread&) = delete;
  Thread& operator=(const Thread&) = delete;

  // Starts the thread and returns 0. If that fails, returns an error number of platform/errors.h as
  // a positive number; every later call then returns the same number without trying again. Returns
  // kErrorAlreadyStarted if the thread has been started before.
  int32_t Start();
  // Waits until the thread has ended. Returns at once if it wasn't started.
  void Join();

  // Asks the thread to end. Nothing happens by itself: Run has to check IsCanceled from time to
  // time, and return.
  void Cancel();
  bool IsCanceled() const;
  // Returns whether the thread has been started and Run hasn't returned yet.
  bool IsAlive() const;

  pthread_t GetID() const;
  // Returns 0, or an error number of platform/errors.h as a positive number: kNoProcess (3) if the
  // thread has ended.
  int32_t ChangePriority(int32_t priority);

  // Keeps the option, which nothing uses.
  static void SetDefaultOption(const Option& option);

 protected:
  // The work of the thread.
  virtual void Run() = 0;

 private:
  const platform::Thread::Options options_;
  char name_[32];
  platform::Thread thread_;
  // What the next call of Start returns, or 0 if that call can start the thread.
  int32_t start_refusal_ = 0;
  std::atomic<bool> alive_{false};
  std::atomic<bool> canceled_{false};
  static Option default_option;
};

// Sleeps `ms` milliseconds. Returns at once if `ms` is 0 or less.
void Sleep(int32_t ms);

}  // namespace qam::thread
