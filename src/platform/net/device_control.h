// Requests to the drivers of the Wi-Fi and Ethernet devices, by their control codes.
//
// Ethernet devices are real, without access to their registers. Wi-Fi is simulated: the networks in
// range stand in the device's file "access_points", one a line, "#" begins a comment:
//
//   address  channel  signal  security  key  name
//   02:00:5e:00:00:01  1  -48  wpa2  "sample home network"  Home
//
// Security is none, wep, wpa, wpa-aes, wpa2-tkip or wpa2; a network without security has no key.
// The name is the rest of the line. The file is read for each scan and join, so networks may come
// and go. They are in reach while the interface has a link, and a join looks for a listed network
// for up to two seconds. What an interface sends and receives is real, joined or not.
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

// Failures of the Wi-Fi driver, which come back as they are.
enum WifiError : uint32_t {
  kNetworkNotFound = 0x80411601,
  kWrongKey = 0x80411603,
  kChannelNotAllowed = 0x80411641,
};

// `buffer` is the request as the driver takes it, and takes its answer. Wi-Fi buffers begin with
// two 32-bit words: the bytes handed in and the bytes that may be written back. Answers lie where
// the drivers write them: a scan puts the number of its records into the third word and the records
// behind it; a join puts its one record behind the two words; a signal request fills in a byte for
// the quality in percent at 8 and the strength in dBm as a 32-bit word at 12.
//
// 0, minus an error number, or a WifiError. -kNotSupported for all codes that aren't listed above;
// -kNotConfigured if there is no such interface.
int32_t ControlDevice(const char* interface_name, uint32_t code, std::span<uint8_t> buffer);

}  // namespace platform
