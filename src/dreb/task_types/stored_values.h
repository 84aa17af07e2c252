// Reads a task's values whoever has written them: integers may have 4 or 8 bytes, and many keys may
// be missing.
#pragma once

#include <cstdint>
#include <type_traits>

#include "dreb/base/param/param_extraction.h"

namespace oru {

// Holds the task's lock as any reader does. The first failure is remembered, a missing key's too
// unless a fallback was given, so a caller reads all that it needs and asks result() once.
class StoredValues {
 public:
  explicit StoredValues(int32_t task_id) : reader_(task_id), result_(reader_.open()) {}

  template <typename T>
  T Get(OruParamKey key) {
    T value{};
    Remember(Read(key, value));
    return value;
  }
  template <typename T>
  T Get(OruParamKey key, std::type_identity_t<T> fallback) {
    if (const int32_t result = Read(key, fallback); result != kParamNotFound) Remember(result);
    return fallback;
  }

  int32_t result() const { return result_; }

  // Any type that OruParamExtraction knows. A 32-bit number that is stored in 8 bytes is cut; a
  // bool is true for exactly 1. After a failure, which is not remembered, `value` is as it was.
  template <typename T>
  int32_t Read(OruParamKey key, T& value) const {
    if (result_ < 0) return result_;
    if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
      uint64_t stored = 0;
      const int32_t result = reader_.get(key, stored);
      if (result == 0) value = static_cast<T>(std::is_same_v<T, bool> ? stored == 1 : stored);
      return result;
    } else {
      return reader_.get(key, value);
    }
  }

 private:
  void Remember(int32_t result) {
    if (result_ == 0) result_ = result;
  }

  OruParamExtraction reader_;
  int32_t result_;
};

}  // namespace oru
