#include "platform/net/device_control.h"

#include <cstring>

#include "platform/net/network_interface.h"
#include "platform/net/wifi_driver.h"

namespace platform {
namespace {

int32_t ControlEthernet(const InterfaceRecord& interface, uint32_t code,
                        std::span<uint8_t> buffer) {
  if (code != kEthernetGetLinkMode && code != kEthernetSetLinkMode) return -kNotSupported;
  if (buffer.size() != sizeof interface.link_status) return -kInvalid;
  if (code == kEthernetGetLinkMode) {
    memcpy(buffer.data(), &interface.link_status, sizeof interface.link_status);
  }
  return 0;
}

}  // namespace

int32_t ControlDevice(const char* interface_name, uint32_t code, std::span<uint8_t> buffer) {
  InterfaceRecord interface;
  const int32_t result = GetInterface(interface_name, &interface);
  if (result != 0) return result;
  return interface.type == kWifi ? ControlWifi(interface, code, buffer)
                                 : ControlEthernet(interface, code, buffer);
}

}  // namespace platform
