#include "common_lib/qam/thread/thread.h"

#include <chrono>
#include <thread>
#include <utility>

#include "platform/thread.h"

namespace qam::thread {

Thread::Option Thread::default_option;

Thread::Thread(int32_t priority, uint32_t stack_size, const char*, const Option*)
    : priority_(priority), stack_size_(stack_size) {}

Thread::~Thread() = default;

int32_t Thread::Start() {
  if (started_) return kErrorAlreadyStarted;
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  platform::SetStackSize(&attributes, stack_size_);
  platform::SetPriority(&attributes, priority_);
  alive_ = true;  // before there is a thread that may clear it
  const int32_t result = platform::CreateThread(&thread_, &attributes, ThreadFunc, this);
  pthread_attr_destroy(&attributes);
  started_ = joinable_ = result == 0;
  if (!started_) alive_ = false;
  return result;
}

void Thread::Join() {
  if (std::exchange(joinable_, false)) pthread_join(thread_, nullptr);
}

void Thread::Cancel() { canceled_ = true; }
bool Thread::IsCanceled() const { return canceled_; }
bool Thread::IsAlive() const { return alive_; }
pthread_t Thread::GetID() const { return thread_; }

int32_t Thread::ChangePriority(int32_t priority) {
  return platform::SetThreadPriority(thread_, priority);
}

void Thread::SetDefaultOption(const Option& option) { default_option = option; }

void* Thread::ThreadFunc(void* self) {
  auto* thread = static_cast<Thread*>(self);
  thread->Run();
  thread->alive_ = false;
  return nullptr;
}

void Sleep(int32_t ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

}  // namespace qam::thread
