// Reads a task's stored values. They may have been written by this process or by the main system,
// so integers can have 4 or 8 bytes, and keys may be missing.
#pragma once

#include <cstdint>
#include <type_traits>

#include "dreb/base/param/param_extraction.h"

namespace oru {

// The object remembers the first failure of its Get calls, so a caller can read all values that it
// needs, and then check result() once. The object holds the task's lock until it is destroyed, as
// any reader does (dreb/base/param/param_base.h).
class StoredValues {
 public:
  explicit StoredValues(int32_t task_id) : reader_(task_id), result_(reader_.open()) {}

  // Returns the value. After a failure, returns 0 or an empty value. A missing key is a failure.
  template <typename T>
  T Get(OruParamKey key) {
    T value{};
    Remember(Read(key, value));
    return value;
  }
  // Returns the value, or `fallback` if the key is missing or after a failure. A missing key isn't
  // a failure here.
  template <typename T>
  T Get(OruParamKey key, std::type_identity_t<T> fallback) {
    if (const int32_t result = Read(key, fallback); result != kParamNotFound) Remember(result);
    return fallback;
  }

  int32_t result() const { return result_; }

  // Reads a value of any type that OruParamExtraction supports. If a number is stored in more bytes
  // than `value` has, only its low bytes are read. Only a stored 1 is read as true. After a failure
  // `value` is unchanged, and the object doesn't remember the failure.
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
