// The callbacks that a state machine calls at each of its steps. All calls are safe from any
// thread, and from inside a callback. Callbacks run with the table's lock held, so once a callback
// is removed it doesn't run any more.
#pragma once

#include <array>
#include <cstdint>

#include "base/mutex.h"

namespace net {

class CallbackTable {
 public:
  // A callback. The meaning of `value` depends on the cause. `reserved` is 0.
  using Function = void (*)(int32_t old_state, int32_t new_state, int32_t cause, int32_t value,
                            int32_t reserved, void* argument);

  // Adds a callback and writes its number into `id`, before the callback can run for the first
  // time. Returns false if all 16 slots are taken.
  bool Add(Function function, void* argument, int32_t* id);
  // Removes the callback with this number. Returns false if `id` can't be a callback's number. An
  // empty slot isn't an error.
  bool Remove(int32_t id);

  // Runs all callbacks, in the order of their numbers.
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
