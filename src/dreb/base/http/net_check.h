// Waits until the console is online.
#pragma once

#include <cstdint>

#include "dreb/base/cancel.h"

namespace oru::util {

class OruNetCheck {
 public:
  static constexpr int32_t kForever = -1;

  // Waits until the console has an IP address. Returns kNoNetwork if it has none after `seconds`.
  // That limit doesn't include the time during which network control is getting an address.
  // kForever means no limit. The call checks the network and the token once a second. The token may
  // be null.
  static int32_t waitIpObtained(const OruCancel* cancel, int32_t seconds);
};

}  // namespace oru::util
