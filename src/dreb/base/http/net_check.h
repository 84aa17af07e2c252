// Waits until the console is on line.
#pragma once

#include <cstdint>

#include "dreb/base/cancel.h"

namespace oru::util {

class OruNetCheck {
 public:
  static constexpr int32_t kForever = -1;

  // Waits until the console has an address. Returns kNoNetwork after so many seconds without one;
  // the time in which network control is about to get one doesn't count. The token may be null. The
  // call looks at it and at the network once a second.
  static int32_t waitIpObtained(const OruCancel* cancel, int32_t seconds);
};

}  // namespace oru::util
