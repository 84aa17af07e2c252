#include "dreb/base/http/net_check.h"

#include "dreb/base/dreb_error.h"
#include "dreb/base/ut.h"
#include "net/netctl/netctl.h"

namespace oru::util {

int32_t OruNetCheck::waitIpObtained(const OruCancel* cancel, int32_t seconds) {
  while (seconds == kForever || seconds > 0) {
    if (IsCanceled(cancel)) return kCanceled;
    int32_t state;
    if (const int32_t error = kroNetCtlGetStateHul(&state); error < 0) return error;
    if (state == KRO_NET_CTL_STATE_IPOBTAINED) return 0;
    if (state != KRO_NET_CTL_STATE_IPOBTAINING && seconds != kForever) --seconds;
    OruUT::sleep(1000);
  }
  return kNoNetwork;
}

}  // namespace oru::util
