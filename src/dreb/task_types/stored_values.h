// Reads a task's stored values, whether this process has written them or the main system: integers
// may have 4 or 8 bytes, and keys may be missing.
#pragma once

#include <cstdint>
#include <type_traits>

#include "dreb/base/param/param_extraction.h"

namespace oru {

// The object remembers the first failure of its Get calls. So a caller reads all values that it
// needs, and then asks result() once. The object holds the task's lock until it is destroyed, as
// any reader does (dreb/base/param/param_base.h).
class StoredValues {
 public:
  explicit StoredValues(int32_t task_id) : reader_(task_id), result_(reader_.open()) {}

  // Returns the value, or 0 or an empty one after a failure. A missing key is a failure.
  template <typename T>
  T Get(OruParamKey key) {
    T value{};
    Remember(Read(key, value));
    return value;
  }
  // Returns the value, or `fallback` if the key is missing or after a failure. A missing key is no
  // failure here.
  template <typename T>
  T Get(OruParamKey key, std::type_identity_t<T> fallback) {
    if (const int32_t result = Read(key, fallback); result != kParamNotFound) Remember(result);
    return fallback;
  }

  int32_t result() const { return result_; }

  // Reads a value of any type that OruParamExtraction knows. A number that is stored in more bytes
  // than `value` has is cut. A bool is true if exactly 1 is stored. After a failure `value` is as
  // it was. The object doesn't remember this failure.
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
