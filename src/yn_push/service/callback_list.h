// Registered callbacks of one kind. Its owner guards it.
#pragma once

#include <cstdint>
#include <map>
#include <memory_resource>

#include "common_lib/frame/no_memory.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/push_error.h"

namespace kro::yn::push {

// An `Entry` has a `callback` and an `id`.
template <typename Entry>
class CallbackList {
 public:
  int32_t Add(const Entry& entry, int32_t* id) {
    if (entry.callback == nullptr) return KRO_YN_PUSH_ERROR_INVALID_ARGUMENT;
    return frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [&] {
      entries_.emplace(++added_, entry);
      *id = entry.id;
      return 0;
    });
  }

  int32_t Remove(int32_t id) {
    const size_t removed = std::erase_if(entries_, [id](auto& at) { return at.second.id == id; });
    return removed > 0 ? 0 : KRO_YN_PUSH_ERROR_INVALID_ARGUMENT;
  }

  void Clear() { entries_.clear(); }

  // In the order of adding. `visit` may remove any entry, and add ones that are then visited too.
  void ForEach(auto visit) const {
    for (auto at = entries_.begin(); at != entries_.end();) {
      const auto [place, entry] = *at;
      visit(entry);
      at = entries_.upper_bound(place);
    }
  }

 private:
  std::pmr::map<uint64_t, Entry> entries_{kroYnPushMemoryGetResource()};
  uint64_t added_ = 0;
};

}  // namespace kro::yn::push
