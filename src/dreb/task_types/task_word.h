// The two packed words that describe a task.
//
//   task word      bits 0-3 type, 4-7 sub type, 8-9 state, 14-16 run state, 26 whether the task has
//                  an error, 27-31 extension (an upload's service)
//   progress word  bits 0-1 state, 2-4 run state
#pragma once

#include <cstdint>

#include "dreb/task_types/records.h"

namespace oru {

// A field of `kWidth` bits in a word, whose lowest bit is bit `kShift`. `TaskWord::State::Of(word)`
// reads one.
template <typename T, int kShift, int kWidth>
struct WordField {
  static constexpr uint32_t kMax = (1u << kWidth) - 1;

  // Returns whether the value fits into the field.
  static constexpr bool Holds(T value) { return static_cast<uint32_t>(value) <= kMax; }
  static constexpr T Of(uint32_t word) { return static_cast<T>(word >> kShift & kMax); }
  // Returns a word with only this field set. If the value is too wide, only its low bits are used,
  // so it can't change another field.
  static constexpr uint32_t Bits(T value) {
    return (static_cast<uint32_t>(value) & kMax) << kShift;
  }
  static constexpr void Set(uint32_t* word, T value) {
    *word = (*word & ~(kMax << kShift)) | Bits(value);
  }
};

struct TaskWord {
  using Type = WordField<KroDrebTaskType, 0, 4>;
  using SubType = WordField<KroDrebTaskSubType, 4, 4>;
  using State = WordField<KroDrebTaskState, 8, 2>;
  using RunState = WordField<KroDrebTaskRunState, 14, 3>;
  using Failed = WordField<bool, 26, 1>;
  using Extension = WordField<int32_t, 27, 5>;
};

struct ProgressWord {
  using State = WordField<KroDrebTaskState, 0, 2>;
  using RunState = WordField<KroDrebTaskRunState, 2, 3>;
};

}  // namespace oru
