// Waits until the console is on line.
#pragma once

#include <cstdint>

#include "dreb/base/cancel.h"

namespace oru::util {

class OruNetCheck {
 public:
  static constexpr int32_t kForever = -1;

  // Waits until the console has an address. Returns kNoNetwork after `seconds` without one, or
  // never for kForever. The time in which network control is about to get an address doesn't count.
  // The call looks at the network and at the token once a second. The token may be null.
  static int32_t waitIpObtained(const OruCancel* cancel, int32_t seconds);
};

}  // namespace oru::util
