// The simulated Wi-Fi driver behind device_control.h. Only the files of this folder use it.
#pragma once

#include <cstdint>
#include <span>

#include "platform/net/network_interface.h"

namespace platform {

// ControlDevice for a Wi-Fi interface.
int32_t ControlWifi(const InterfaceRecord& interface, uint32_t code, std::span<uint8_t> buffer);

// The event (interface_events.h) that tells the loss of the interface's link: depends on whether it
// has joined a network or is an access point itself. 0 for neither.
uint64_t WifiLinkLoss(const char* interface_name);

}  // namespace platform
