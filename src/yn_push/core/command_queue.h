// The queue through which the control thread and a session's thread get their work. Any thread may
// add a command; one thread takes them out. It holds 64 commands.
#pragma once

#include <chrono>
#include <cstdint>
#include <type_traits>

#include "yn/ynext/thread/event_queue.h"
#include "yn_push/channel/memory.h"

namespace kro::yn::push {

// Enqueue waits for room as long as it takes.
constexpr std::chrono::microseconds kWithoutLimit{0};
// Enqueue waits for room for half a minute, and then fails.
constexpr std::chrono::microseconds kPostLimit = std::chrono::seconds(30);
// Enqueue fails at once if the queue is full.
constexpr std::chrono::microseconds kOnlyIfRoom{1};

template <typename Command>
class CommandQueue : private EventQueue {
  static_assert(std::is_trivially_copyable_v<Command>);

 public:
  CommandQueue() : EventQueue(kroYnPushMemoryGetAllocator()) {}

  int32_t Init(const char* name) { return EventQueue::Init(name, sizeof(Command), 64); }

  // Adds a command. Waits for room, but not longer than `limit`. The results are those of
  // yn/ynext/thread/event_queue.h.
  int32_t Enqueue(const Command& command, std::chrono::microseconds limit) {
    return EventQueue::Enqueue(&command, sizeof command, limit.count());
  }
  // Waits for the next command.
  int32_t Dequeue(Command* command) { return EventQueue::Dequeue(command, sizeof *command, 0); }
  bool TryDequeue(Command* command) {
    return EventQueue::TryDequeue(command, sizeof *command) >= 0;
  }

  // Makes Enqueue and Dequeue fail from now on, including calls that are already waiting. The
  // commands stay in the queue, and TryDequeue can still take them out.
  void Abort() { EventQueue::Abort(kAbortBoth); }
  // Undoes Abort.
  void ClearAbort() { EventQueue::ClearAbort(kAbortBoth); }
};

}  // namespace kro::yn::push
