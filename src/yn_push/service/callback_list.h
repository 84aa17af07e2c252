// The registered callbacks of one kind. The list has no lock of its own: Dispatcher guards it with
// its lock.
#pragma once

#include <cstdint>
#include <map>
#include <memory_resource>

#include "base/listeners.h"
#include "common_lib/frame/no_memory.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/push_error.h"

namespace kro::yn::push {

// `Entry` is a record with a `callback` and an `id`.
template <typename Entry>
class CallbackList {
 public:
  // Adds an entry and stores its id in `id`. Returns KRO_YN_PUSH_ERROR_INVALID_ARGUMENT without a
  // callback.
  int32_t Add(const Entry& entry, int32_t* id) {
    if (entry.callback == nullptr) return KRO_YN_PUSH_ERROR_INVALID_ARGUMENT;
    return frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [&] {
      entries_.emplace(++added_, entry);
      *id = entry.id;
      return 0;
    });
  }

  // Returns KRO_YN_PUSH_ERROR_INVALID_ARGUMENT if no entry has that id.
  int32_t Remove(int32_t id) {
    const size_t removed = std::erase_if(entries_, [id](auto& at) { return at.second.id == id; });
    return removed > 0 ? 0 : KRO_YN_PUSH_ERROR_INVALID_ARGUMENT;
  }

  void Clear() { entries_.clear(); }

  // Calls `visit` for every entry, in the order in which they were added. `visit` may add and
  // remove entries; it is then called for the added ones too.
  void ForEach(auto visit) const { base::VisitEach(entries_, visit); }

 private:
  std::pmr::map<uint64_t, Entry> entries_{kroYnPushMemoryGetResource()};
  uint64_t added_ = 0;
};

}  // namespace kro::yn::push
