// The simulated Wi-Fi driver behind device_control.h. Only the files of this folder use it.
#pragma once

#include <cstdint>
#include <span>

#include "platform/net/network_interface.h"

namespace platform {

// Does the work of ControlDevice for a Wi-Fi interface.
int32_t ControlWifi(const InterfaceRecord& interface, uint32_t code, std::span<uint8_t> buffer);

// Returns the event (interface_events.h) with which the interface reports that its link is lost:
// kStationLinkLost if it has joined a network, kAccessPointFailed if it is an access point itself,
// 0 if it is neither.
uint64_t WifiLinkLoss(const char* interface_name);

}  // namespace platform
