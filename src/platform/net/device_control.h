// Requests to the drivers of the Wi-Fi and Ethernet devices.
//
// The Ethernet driver reports the real state of the link. The Wi-Fi driver is simulated. The
// networks in range are the lines of the device's file "access_points"; "#" begins a comment:
//
//   address  channel  signal  security  key  name
//   02:00:5e:00:00:01  1  -48  wpa2  "sample home network"  Home
//
// Security is none, wep, wpa, wpa-aes, wpa2-tkip or wpa2. A network without security has no key.
// The name is the rest of the line.
//
// The file is read for each scan and each join, so networks may come and go. They can be reached
// while the Wi-Fi interface has a link; a join waits up to two seconds for that. The traffic is
// real: the interface sends and receives whether it has joined a network or not.
#pragma once

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

enum DeviceCode : uint32_t {
  kWifiScan = 0x50100001,
  kWifiJoin = 0x50110001,
  kWifiLeave = 0x50110002,
  kWifiGetSignal = 0x40110001,
  kWifiStartAccessPoint = 0x50140001,
  kWifiStopAccessPoint = 0x50140002,
  kEthernetGetLinkMode = 0x40200001,  // 4 bytes: bit 0 is set while the link is present
  kEthernetSetLinkMode = 0x60200001,  // accepted; the link chooses its mode itself
};

// The Wi-Fi driver's own failures. ControlDevice returns them unchanged.
enum WifiError : uint32_t {
  kNetworkNotFound = 0x80411601,
  kWrongKey = 0x80411603,
  kChannelNotAllowed = 0x80411641,
};

// Makes a request to the driver of an interface. `code` is a DeviceCode. `buffer` holds the request
// in the driver's own form, and then the driver's answer. The Wi-Fi buffers are records of
// wifi_records.h. Each begins with two 32-bit words: the size of the request, and how many bytes
// the driver may write back. The position of the answer depends on the request:
//
//   kWifiScan        the third word is the number of networks, whose records follow it
//   kWifiJoin        the record of the network begins at the third word
//   kWifiGetSignal   byte 8 is the quality in percent, the word at 12 the strength in dBm
//
// Returns 0, a negative error number or a WifiError: -kNotConfigured if there is no such interface,
// -kNotSupported for a code that isn't listed above.
int32_t ControlDevice(const char* interface_name, uint32_t code, std::span<uint8_t> buffer);

}  // namespace platform
