// Waits until the console is on line.
#pragma once

#include <cstdint>

#include "dreb/base/cancel.h"

namespace oru::util {

class OruNetCheck {
 public:
  static constexpr int32_t kForever = -1;

  // Looks once a second, at the token too, which may be null. The time in which an address is being
  // obtained doesn't count. 0, kCanceled, kNoNetwork, or network control's code.
  static int32_t waitIpObtained(const OruCancel* cancel, int32_t seconds);
};

}  // namespace oru::util
