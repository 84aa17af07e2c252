// Numbers out of the texts that a task stores.
#pragma once

#include <cstdint>

#include "dreb/base/ut.h"

namespace oru {

class OruTaskValueCnv {
 public:
  // Decimal, up to the first character that is no digit; the low 32 bits.
  static uint32_t cnvString2Val(const orustring& text) {
    return static_cast<uint32_t>(OruUT::toUInteger64(text, nullptr));
  }
};

}  // namespace oru
