// The contexts of a library that many services use at once, each through a context of its own that
// it names by a number.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <utility>

#include "base/mutex.h"
#include "common_lib/frame/frame_error.h"

namespace frame {

constexpr int32_t kMostContexts = 128;

constexpr bool IsContextNumber(int32_t number) { return number >= 1 && number <= kMostContexts; }

// Safe from any thread, and as a static object before `main`. A context ends with its last holder,
// so a call that has found one may use it to its end, whoever removes it meanwhile.
template <typename Context>
class ContextTable {
 public:
  constexpr ContextTable() = default;

  // Returns the new context's number. `make(number, context)` sets the std::shared_ptr `context` or
  // fails with a result code; it runs under the table's lock.
  //
  // Numbers go round, so that a stale one names nothing for a long time; the one that was given out
  // last is never the next.
  template <typename Make>
  int32_t Create(Make make) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    for (int32_t step = 1; step < kMostContexts; ++step) {
      const int32_t slot = (last_slot_ + step) % kMostContexts;
      if (slots_[slot] != nullptr) continue;
      last_slot_ = slot;
      std::shared_ptr<Context> context;
      if (const int32_t result = make(slot + 1, context); result < 0) return result;
      slots_[slot] = std::move(context);
      return slot + 1;
    }
    return kNoFreeContext;
  }

  // Both give null when there is no such context.
  std::shared_ptr<Context> Find(int32_t number) const EXCLUDES(lock_) {
    base::Lock hold(lock_);
    return IsContextNumber(number) ? slots_[number - 1] : nullptr;
  }
  std::shared_ptr<Context> Remove(int32_t number) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    return IsContextNumber(number) ? std::move(slots_[number - 1]) : nullptr;
  }

 private:
  mutable base::Mutex lock_;
  std::array<std::shared_ptr<Context>, kMostContexts> slots_ GUARDED_BY(lock_);
  int32_t last_slot_ GUARDED_BY(lock_) = kMostContexts - 1;
};

}  // namespace frame
