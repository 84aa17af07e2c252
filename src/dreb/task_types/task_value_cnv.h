// Reads numbers from the texts that a task stores. "Cnv" stands for conversion.
#pragma once

#include <cstdint>

#include "dreb/base/ut.h"

namespace oru {

class OruTaskValueCnv {
 public:
  // Reads a decimal number up to the first character that isn't a digit, and returns its low 32
  // bits.
  static uint32_t cnvString2Val(const orustring& text) {
    return static_cast<uint32_t>(OruUT::toUInteger64(text, nullptr));
  }
};

}  // namespace oru
