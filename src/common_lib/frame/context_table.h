// A table of contexts. A service that uses the HTTP or the TLS library first creates a context
// there, and passes its number to every later call. Each of these libraries keeps its contexts in
// one such table.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <utility>

#include "base/mutex.h"
#include "common_lib/frame/frame_error.h"

namespace frame {

// A table holds at most this many contexts at a time.
constexpr int32_t kMostContexts = 128;

// Returns whether `number` is in the range of context numbers, even if there is no such context.
constexpr bool IsContextNumber(int32_t number) { return number >= 1 && number <= kMostContexts; }

// A table may be used from any thread, and by the constructors of static objects, before `main`
// begins.
//
// The table and the calls that use a context share its ownership. A call that has found a context
// can therefore finish, even if another thread removes the context meanwhile.
template <typename Context>
class ContextTable {
 public:
  constexpr ContextTable() = default;

  // Adds a context and returns its number, or kNoFreeContext if the table is full. The caller's
  // `make(number, context)` makes the object and stores it in the std::shared_ptr `context`. If it
  // returns a negative code instead, nothing is added and Create returns that code. The table is
  // locked while `make` runs.
  //
  // The numbers are given out in turn, so the number of a removed context is reused as late as
  // possible. Until then, a caller who still uses it gets an error, and not somebody else's
  // context.
  template <typename Make>
  int32_t Create(Make make) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    // The slot that was used last isn't tried, even if it is the only free one, so no number is
    // given out twice in a row.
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

  // Returns null if there is no such context.
  std::shared_ptr<Context> Find(int32_t number) const EXCLUDES(lock_) {
    base::Lock hold(lock_);
    return IsContextNumber(number) ? slots_[number - 1] : nullptr;
  }

  // Takes the context out of the table and returns it, or null if there is no such context.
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
