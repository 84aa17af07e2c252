// Reads integers from JSON values. If a number has too many bits for the type, only its low bits
// remain. Any other value is read as 0.
#pragma once

#include <cstdint>

#include "common_lib/json/value.h"

namespace oru {

class OruJsonUT {
  template <typename T>
  static T To(const kro::Json::Value& value) {
    if (value.getType() == kro::Json::ValueType::kUInteger) {
      return static_cast<T>(value.getUInteger());
    }
    return static_cast<T>(value.getInteger());
  }

 public:
  static constexpr auto ToInteger8 = To<int8_t>;
  static constexpr auto ToUInteger8 = To<uint8_t>;
  static constexpr auto ToInteger16 = To<int16_t>;
  static constexpr auto ToUInteger16 = To<uint16_t>;
  static constexpr auto ToInteger32 = To<int32_t>;
  static constexpr auto ToUInteger32 = To<uint32_t>;
  static constexpr auto ToInteger64 = To<int64_t>;
  static constexpr auto ToUInteger64 = To<uint64_t>;
};

}  // namespace oru
