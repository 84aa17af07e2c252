// The way by which work reaches the control thread and a session's thread: 64 commands, from any
// thread, for one reader. Commands that are left at the end go with the queue.
#pragma once

#include <chrono>
#include <cstdint>
#include <type_traits>

#include "yn/ynext/thread/event_queue.h"
#include "yn_push/channel/memory.h"

namespace kro::yn::push {

// How long a command waits for room.
constexpr std::chrono::microseconds kWithoutLimit{0};
constexpr std::chrono::microseconds kPostLimit = std::chrono::seconds(30);
constexpr std::chrono::microseconds kOnlyIfRoom{1};

template <typename Command>
class CommandQueue : private EventQueue {
  static_assert(std::is_trivially_copyable_v<Command>);

 public:
  CommandQueue() : EventQueue(kroYnPushMemoryGetAllocator()) {}

  int32_t Init(const char* name) { return EventQueue::Init(name, sizeof(Command), 64); }

  // Results: yn/ynext/thread/event_queue.h.
  int32_t Enqueue(const Command& command, std::chrono::microseconds limit) {
    return EventQueue::Enqueue(&command, sizeof command, limit.count());
  }
  int32_t Dequeue(Command* command) { return EventQueue::Dequeue(command, sizeof *command, 0); }
  bool TryDequeue(Command* command) {
    return EventQueue::TryDequeue(command, sizeof *command) >= 0;
  }

  // Enqueue and Dequeue fail from now on, also those that wait.
  void Abort() { EventQueue::Abort(kAbortBoth); }
  void ClearAbort() { EventQueue::ClearAbort(kAbortBoth); }
};

}  // namespace kro::yn::push
