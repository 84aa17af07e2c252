/*
 * Simulates a Wi-Fi driver. ControlWifi picks a handler by the request's code, and the handler
 * reads the request from the buffer and writes its answer over it. Scan and Join take the networks
 * from NetworksInRange, which reads them anew each time. What an interface has joined or started
 * is kept by its name in Stations(), under stations_lock. GetSignal and WifiLinkLoss answer from
 * there, so a signal can be read only after a join.
 */
#include "platform/net/wifi_driver.h"

#include <algorithm>
#include <chrono>
#include <cstddef>
#include <cstring>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "base/hex.h"
#include "base/mutex.h"
#include "base/no_destructor.h"
#include "base/text.h"
#include "platform/net/device_control.h"
#include "platform/net/interface_events.h"
#include "platform/net/wifi_network.h"
#include "platform/net/wifi_records.h"

namespace platform {
namespace {

// Every buffer begins with the sizes of the request and of the room for an answer.
constexpr size_t kHeaderSize = 8;

// Reads a request, of which the first `least` bytes must be there.
template <typename Request>
std::optional<Request> Read(std::span<const uint8_t> buffer, size_t least = sizeof(Request)) {
  if (buffer.size() < least) return std::nullopt;
  Request request = {};
  // Fields after the first `least` bytes stay 0, even if the buffer has more. The result is a
  // copy, so a handler can write its answer over the request.
  memcpy(&request, buffer.data(), least);
  return request;
}

WifiProtection Protect(bool aes) {
  const uint8_t cipher = aes ? WifiProtection::kAes : WifiProtection::kTkip;
  return {1, cipher, cipher, WifiProtection::kSharedKey, {}};
}

WifiDescription Describe(const WifiNetwork& network) {
  WifiDescription description = {};
  description.size = sizeof description;
  description.name = WifiName::Of(network.name);
  std::ranges::copy(network.address, description.address);
  description.channel = network.channel;
  description.kind = WifiDescription::kAccessPoint;
  if (network.security != WifiSecurity::kNone) description.capabilities = WifiDescription::kPrivacy;
  description.signal = network.signal;
  // At most one of the two records is filled. For kWpa2Aes, `wpa2` gets present 1, both ciphers
  // 0x08 and authentication 0x02, while `wpa` stays 0 and so counts as not announced. WEP shows
  // only in kPrivacy.
  switch (network.security) {
    case WifiSecurity::kNone:
    case WifiSecurity::kWep:
      break;
    case WifiSecurity::kWpaTkip:
    case WifiSecurity::kWpaAes:
      description.wpa = Protect(network.security == WifiSecurity::kWpaAes);
      break;
    case WifiSecurity::kWpa2Tkip:
    case WifiSecurity::kWpa2Aes:
      description.wpa2 = Protect(network.security == WifiSecurity::kWpa2Aes);
      break;
  }
  return description;
}

int32_t Failure(WifiError error) { return static_cast<int32_t>(error); }

// Returns the key in the form that the driver gets. If "access_points" has it in hexadecimal
// digits, the driver gets the bytes that they stand for.
std::string KeyBytes(const WifiNetwork& network) {
  const std::string& key = network.key;
  // The length tells the forms apart: 10 or 26 digits give a WEP key of 5 or 13 bytes, and 64 give
  // a raw WPA key of 32. A WPA passphrase has at most 63 characters, so it can't be mistaken for
  // digits.
  const bool in_digits = network.security == WifiSecurity::kWep
                             ? key.size() == 10 || key.size() == 26
                             : key.size() == 64;
  if (!in_digits) return key;
  std::string bytes(key.size() / 2, '\0');
  base::FromHex(key, base::AsWritableBytes(bytes));
  return bytes;
}

bool KeyMatches(const WifiNetwork& network, const WifiCredentials& request) {
  switch (network.security) {
    case WifiSecurity::kNone:
      return request.security == WifiCredentials::kNone;
    case WifiSecurity::kWep: {
      // Only the first of the four keys counts. The comparison includes the size, so a network
      // with a 5-byte key refuses a request for 13 bytes.
      const size_t size =
          request.wep_key_kind == WifiCredentials::kFiveBytes ? 5 : sizeof request.wep_keys[0];
      return request.security == WifiCredentials::kWep &&
             KeyBytes(network) == std::string_view(request.wep_keys[0], size);
    }
    case WifiSecurity::kWpaTkip:
    case WifiSecurity::kWpaAes:
    case WifiSecurity::kWpa2Tkip:
    case WifiSecurity::kWpa2Aes: {
      // A raw key is taken at its full 32 bytes, since a zero byte can be part of it.
      const std::string_view key = request.wpa_key_form == WifiCredentials::kRaw
                                       ? std::string_view(request.wpa_key, 32)
                                       : base::FieldText(request.wpa_key);
      return request.security == WifiCredentials::kWpa && KeyBytes(network) == key;
    }
  }
  return false;
}

// What an interface does at the moment.
struct Station {
  std::optional<WifiNetwork> joined;
  bool is_access_point = false;
};

// Guards Stations(). Join takes it only after WaitForLink, which can last about 2 seconds and
// would hold up other requests.
base::Mutex stations_lock;

std::map<std::string, Station, std::less<>>& Stations() REQUIRES(stations_lock) {
  static base::NoDestructor<std::map<std::string, Station, std::less<>>> stations;
  return *stations;
}

bool WaitForLink(const char* interface_name) {
  using namespace std::chrono_literals;
  const auto deadline = std::chrono::steady_clock::now() + 2s;
  for (;;) {
    // Each round fetches a new record, because the one passed to ControlWifi is a snapshot in
    // which the link would never appear.
    InterfaceRecord interface;
    if (GetInterface(interface_name, &interface) != 0) return false;
    if (HasLink(interface)) return true;
    if (std::chrono::steady_clock::now() > deadline) return false;
    std::this_thread::sleep_for(20ms);
  }
}

bool IsWanted(const WifiScanRequest& request, const WifiNetwork& network) {
  // A `name_count` above 10 is cut to 10, which keeps the search inside `names`.
  const std::span names(request.names,
                        std::min<size_t>(request.name_count, std::size(request.names)));
  return names.empty() || std::ranges::find(names, network.name, &WifiName::text) != names.end();
}

int32_t Scan(const InterfaceRecord& interface, std::span<uint8_t> buffer) {
  const auto request = Read<WifiScanRequest>(buffer, offsetof(WifiScanRequest, elements));
  if (!request) return -kInvalid;
  // The list begins after the header and the count, at byte 12. The smallest buffer that Read
  // accepts here, 444 bytes, has room for 3 networks: (444 - 12) / 132. Those that don't fit are
  // left out.
  std::span<uint8_t> room = buffer.subspan(kHeaderSize + sizeof(uint32_t));
  uint32_t count = 0;
  for (const WifiNetwork& network : NetworksInRange()) {
    if (!HasLink(interface) || room.size() < sizeof(WifiDescription)) break;
    if (!IsWanted(*request, network)) continue;
    const WifiDescription description = Describe(network);
    memcpy(room.data(), &description, sizeof description);
    room = room.subspan(sizeof description);
    ++count;
  }
  memcpy(buffer.data() + kHeaderSize, &count, sizeof count);
  return 0;
}

int32_t Join(const InterfaceRecord& interface, std::span<uint8_t> buffer) {
  const auto request = Read<WifiJoinRequest>(buffer, offsetof(WifiJoinRequest, block_sizes));
  if (!request) return -kInvalid;
  const std::vector<WifiNetwork> networks = NetworksInRange();
  const auto network = std::ranges::find(networks, request->name.text(), &WifiNetwork::name);
  // An unknown name fails at once, without the wait for the link. If two networks share a name,
  // only the first in the list is tried.
  if (network == networks.end() || !WaitForLink(interface.name)) return Failure(kNetworkNotFound);
  if (!KeyMatches(*network, request->credentials)) return Failure(kWrongKey);

  const WifiDescription description = Describe(*network);
  // This fits: Read has required 184 bytes, and the answer ends at 8 + 132 = 140.
  memcpy(buffer.data() + kHeaderSize, &description, sizeof description);
  base::Lock hold(stations_lock);
  Stations()[interface.name].joined = *network;
  return 0;
}

int32_t GetSignal(const InterfaceRecord& interface, std::span<uint8_t> buffer) {
  auto signal = Read<WifiSignal>(buffer);
  if (!signal) return -kInvalid;
  base::Lock hold(stations_lock);
  const auto& joined = Stations()[interface.name].joined;
  if (!joined) return -kNotConnected;
  // This is the signal at the time of the join, from the copy in Station. -70 dBm gives 2 * 30 =
  // 60 percent; -50 and above give 100, -100 and below give 0.
  signal->dbm = joined->signal;
  signal->percent = static_cast<uint8_t>(std::clamp(2 * (signal->dbm + 100), 0, 100));
  memcpy(buffer.data(), &*signal, sizeof *signal);
  return 0;
}

int32_t StartAccessPoint(const InterfaceRecord& interface, std::span<uint8_t> buffer) {
  constexpr uint8_t kLastChannel = 14;
  auto settings = Read<WifiAccessPointSettings>(buffer);
  if (!settings) return -kInvalid;
  WifiDescription& description = settings->description;
  if (description.channel > kLastChannel) return Failure(kChannelNotAllowed);

  description.size = sizeof description;
  description.kind = WifiDescription::kAccessPoint;
  if (description.channel == 0) description.channel = 1;  // the driver has to choose
  std::ranges::copy(interface.hardware_address, description.address);
  memcpy(buffer.data(), &*settings, sizeof *settings);
  base::Lock hold(stations_lock);
  Stations()[interface.name].is_access_point = true;
  return 0;
}

}  // namespace

int32_t ControlWifi(const InterfaceRecord& interface, uint32_t code, std::span<uint8_t> buffer) {
  switch (code) {
    case kWifiScan:
      return Scan(interface, buffer);
    case kWifiJoin:
      return Join(interface, buffer);
    case kWifiGetSignal:
      return GetSignal(interface, buffer);
    case kWifiStartAccessPoint:
      return StartAccessPoint(interface, buffer);
    case kWifiLeave:
    case kWifiStopAccessPoint: {
      base::Lock hold(stations_lock);
      // Either code clears both the joined network and the access point.
      Stations()[interface.name] = {};
      return 0;
    }
    default:
      return -kNotSupported;
  }
}

uint64_t WifiLinkLoss(const char* interface_name) {
  base::Lock hold(stations_lock);
  // Unlike operator[], find() adds no entry for an interface that has none.
  const auto station = Stations().find(interface_name);
  if (station == Stations().end()) return 0;
  if (station->second.is_access_point) return kAccessPointFailed;
  return station->second.joined ? uint64_t{kStationLinkLost} : 0;
}

}  // namespace platform
