#include "common_lib/qam/thread/thread.h"

#include <chrono>

#include "base/text.h"
#include "platform/thread.h"
#include "platform/wait.h"

namespace qam::thread {

Thread::Option Thread::default_option;

Thread::Thread(int32_t priority, uint32_t stack_size, const char* name, const Option*)
    : options_{.stack_size = stack_size, .priority = priority} {
  base::CopyTerminated(name_, name != nullptr ? name : "");
}

Thread::~Thread() = default;

int32_t Thread::Start() {
  if (start_refusal_ != 0) return start_refusal_;
  // These two must be set before the thread runs. It clears `alive_` at its end, and after that the
  // owner may destroy this object at any moment.
  alive_ = true;
  start_refusal_ = kErrorAlreadyStarted;
  const auto body = [this] {
    Run();
    alive_ = false;
  };
  const int32_t error = thread_.Start(name_[0] != 0 ? name_ : nullptr, body, options_);
  if (error != 0) {
    alive_ = false;
    start_refusal_ = error;
  }
  return error;
}

void Thread::Join() { thread_.Join(); }

void Thread::Cancel() { canceled_ = true; }
bool Thread::IsCanceled() const { return canceled_; }
bool Thread::IsAlive() const { return alive_; }
pthread_t Thread::GetID() const { return thread_.id(); }

int32_t Thread::ChangePriority(int32_t priority) {
  return platform::SetThreadPriority(thread_.id(), priority);
}

void Thread::SetDefaultOption(const Option& option) { default_option = option; }

void Sleep(int32_t ms) { platform::Sleep(std::chrono::milliseconds(ms)); }

}  // namespace qam::thread
