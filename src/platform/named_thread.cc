#include "platform/named_thread.h"

#include <memory>
#include <new>
#include <utility>

#include "platform/thread.h"

namespace platform {
namespace {

struct NamedWork {
  const Thread* thread;
  std::function<void()> body;
};

thread_local const Thread* current_thread = nullptr;

void* Run(void* argument) {
  const std::unique_ptr<NamedWork> work(static_cast<NamedWork*>(argument));
  current_thread = work->thread;
  work->body();
  return nullptr;
}

}  // namespace

int32_t Thread::Start(const char* name, std::function<void()> body, Options options) {
  if (joinable_) return kBusy;
  auto* const work = new (std::nothrow) NamedWork{this, std::move(body)};
  if (work == nullptr) return kNoMemory;
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  SetStackSize(&attributes, options.stack_size);
  SetPriority(&attributes, options.priority);
  joinable_ = true;  // before there is a thread that may destroy this object
  const int32_t error = CreateThread(&id_, &attributes, Run, work, name);
  pthread_attr_destroy(&attributes);
  if (error != 0) {
    joinable_ = false;
    delete work;
  }
  return error;
}

void Thread::Join() {
  if (!std::exchange(joinable_, false)) return;
  if (IsCurrent()) {
    current_thread = nullptr;
    pthread_detach(id_);
  } else {
    pthread_join(id_, nullptr);
  }
}

bool Thread::IsCurrent() const { return current_thread == this; }

}  // namespace platform
