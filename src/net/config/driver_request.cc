/*
 * Checks the interface index and the socket layer first, then sends the request to the driver by
 * interface name and converts the platform's result.
 */
#include "net/config/driver_request.h"

#include "net/config/config_error.h"
#include "net/libnet/guard.h"
#include "net/libnet/interface_name.h"
#include "platform/net/device_control.h"

namespace net::config {

int32_t _kro_net_control(int32_t interface, uint32_t code, std::span<uint8_t> buffer) {
  if (!IsNameIndex(interface) || !g_libnet_is_ok) return kBadDeviceRequest;
  return libnet_make_errno(AskPlatform(
      [=] { return platform::ControlDevice(kroNetGetIfName(interface), code, buffer); }));
}

}  // namespace net::config
