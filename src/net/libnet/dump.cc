#include "net/libnet/dump.h"

#include <cstring>

#include "net/libnet/guard.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/socket.h"
#include "platform/net/packet_capture.h"

using namespace net;

namespace {

constexpr int32_t kSmallestBuffer = 2048;

// Returns the name of the interface that `flags` stands for, or null if that isn't exactly one.
const char* InterfaceOf(int32_t flags) {
  switch (flags) {
    case 0:
    case KRO_NET_DUMP_ETH0:
      return kroNetGetIfName(KRO_NET_IF_ETH0);
    case KRO_NET_DUMP_WLAN0:
      return kroNetGetIfName(KRO_NET_IF_WLAN0);
    case KRO_NET_DUMP_WLAN1:
      return kroNetGetIfName(KRO_NET_IF_WLAN1);
    default:
      return nullptr;
  }
}

}  // namespace

int32_t kroNetDumpCreate(const char* name, int32_t buffer_size, int32_t flags) {
  return Guarded([=] {
    if (name == nullptr) return kInvalid;
    if (strlen(name) >= sizeof(KroNetSockInfo::name)) return kNameTooLong;
    const char* const interface = InterfaceOf(flags);
    if (buffer_size < kSmallestBuffer || interface == nullptr) return kInvalid;
    return platform::OpenCapture(name, interface, buffer_size);
  });
}

int32_t kroNetDumpDestroy(int32_t dump) { return kroNetSocketClose(dump); }

int32_t kroNetDumpRead(int32_t dump, void* buffer, int32_t size, int32_t* flags) {
  return Guarded([=] {
    const int32_t asked = flags != nullptr ? *flags : 0;
    if (buffer == nullptr || size < 0 || (asked & ~KRO_NET_DUMP_DONTWAIT) != 0) return kInvalid;
    bool lost = false;
    const int32_t result = platform::ReadCapture(
        dump, {static_cast<uint8_t*>(buffer), static_cast<size_t>(size)}, asked == 0, &lost);
    if (lost && flags != nullptr) *flags = KRO_NET_DUMP_OVERFLOW;
    return result;
  });
}

int32_t kroNetDumpAbort(int32_t dump, int32_t) {
  return Guarded([=] { return platform::AbortCapture(dump); });
}
