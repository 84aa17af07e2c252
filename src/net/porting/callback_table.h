// Those who want to hear of a state machine's steps. Safe from any thread, and from inside a
// callback. Callbacks run with the table's lock held, so none runs any more once it is removed.
#pragma once

#include <array>
#include <cstdint>

#include "base/mutex.h"

namespace net {

class CallbackTable {
 public:
  // What `value` is depends on the cause. `reserved` is 0.
  using Function = void (*)(int32_t old_state, int32_t new_state, int32_t cause, int32_t value,
                            int32_t reserved, void* argument);

  // Takes the first free slot; its number is in `id` before the function can be called. False if
  // the table is full.
  bool Add(Function function, void* argument, int32_t* id);
  // False if there is no slot of that number. A free one is no error.
  bool Remove(int32_t id);

  // In the order of the slots.
  void CallAll(int32_t old_state, int32_t new_state, int32_t cause, int32_t value);

 private:
  struct Slot {
    Function function = nullptr;
    void* argument = nullptr;
  };

  base::RecursiveMutex mutex_;
  std::array<Slot, 16> slots_ GUARDED_BY(mutex_);
};

}  // namespace net
