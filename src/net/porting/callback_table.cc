#include "net/porting/callback_table.h"

#include <algorithm>

namespace net {

bool CallbackTable::Add(Function function, void* argument, int32_t* id) {
  base::Lock hold(mutex_);
  const auto free = std::ranges::find(slots_, nullptr, &Slot::function);
  if (free == slots_.end()) return false;
  *free = {function, argument};
  *id = static_cast<int32_t>(free - slots_.begin());
  return true;
}

bool CallbackTable::Remove(int32_t id) {
  base::Lock hold(mutex_);
  if (id < 0 || id >= std::ssize(slots_)) return false;
  slots_[id] = {};
  return true;
}

void CallbackTable::CallAll(int32_t old_state, int32_t new_state, int32_t cause, int32_t value) {
  base::Lock hold(mutex_);
  for (const Slot& slot : slots_) {
    if (slot.function != nullptr) {
      slot.function(old_state, new_state, cause, value, 0, slot.argument);
    }
  }
}

}  // namespace net
