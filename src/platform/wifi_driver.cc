/*
 * Plays a Wi-Fi driver for the networks that NetworksInRange lists. ControlWifi chooses a handler
 * by the request's code; the handler checks the buffer's size, reads what it needs and writes its
 * answer into the same buffer. Joining a network or starting an access point leaves a record under
 * the interface's name, guarded by stations_lock. The signal request and WifiLinkLoss read that
 * record later, and leaving or stopping clears it.
 */
#include "platform/wifi_driver.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstddef>
#include <cstring>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "base/byte_reader.h"
#include "base/mutex.h"
#include "base/text.h"
#include "platform/device_control.h"
#include "platform/interface_events.h"
#include "platform/wifi_network.h"

namespace platform {
namespace {

// The driver's description of a network: the entries of a scan, the answer to a join, and the
// middle of an access point's settings.
struct Description {
  uint16_t size;
  uint16_t elements_size;
  uint32_t name_size;
  char name[32];
  uint8_t address[6];
  uint8_t channel;
  uint8_t kind;
  uint16_t capabilities;
  int16_t signal;
  uint8_t reserved0[40];
  // What the network announces for WPA and for WPA2.
  struct Protection {
    uint32_t present;
    uint8_t group_cipher;
    uint8_t cipher;
    uint8_t authentication;
    uint8_t reserved[5];
  } wpa, wpa2;
  uint8_t reserved1[16];
};
// The structure is copied byte for byte to and from the caller's buffer, so its layout is part of
// the interface: a new field must come out of the reserved bytes.
static_assert(sizeof(Description) == 132 && offsetof(Description, capabilities) == 48 &&
              offsetof(Description, wpa) == 92 && offsetof(Description, wpa2) == 104);

// Every buffer begins with the sizes of the request and of the room for an answer.
constexpr size_t kHeaderSize = 8;

// Gives the group cipher and the other cipher the same value. A network without this protection
// keeps a block of zeros instead, with `present` 0.
Description::Protection Protect(bool aes) {
  constexpr uint8_t kTkip = 0x04;
  constexpr uint8_t kAes = 0x08;
  constexpr uint8_t kPassphrase = 0x02;
  const uint8_t cipher = aes ? kAes : kTkip;
  return {1, cipher, cipher, kPassphrase, {}};
}

Description Describe(const WifiNetwork& network) {
  Description description = {};
  description.size = sizeof description;
  // A name may fill all 32 bytes, so its length is given here and never exceeds the field.
  description.name_size =
      static_cast<uint32_t>(std::min(network.name.size(), sizeof description.name));
  base::CopyPadded(description.name, network.name);
  std::ranges::copy(network.address, description.address);
  description.channel = network.channel;
  description.kind = 1;
  constexpr uint16_t kPrivacy = 0x10;
  // WEP shows as this bit with both protection blocks left at zero; the WPA and WPA2 kinds set the
  // bit and fill one block too.
  if (network.security != WifiSecurity::kNone) description.capabilities = kPrivacy;
  description.signal = network.signal;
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

struct JoinRequest {
  uint32_t sizes[2];
  uint32_t elements;
  uint32_t name_size;
  char name[32];
  uint32_t authentication;
  uint32_t security;
  uint32_t wep_key_kind;
  uint32_t reserved0;
  char wep_keys[4][13];
  char wpa_key[63];
  uint8_t wpa_key_form;
  uint32_t reserved1;
};
// 64 bytes before the WEP keys, 52 for them, 63 + 1 for the WPA key and its form, and 4 at the end
// make 184: there is no padding, so the request can be copied in whole.
static_assert(sizeof(JoinRequest) == 184);

// These errors go back with their own value, while the general error numbers in this file are
// negated.
int32_t Failure(WifiError error) { return static_cast<int32_t>(error); }

// The key as the driver gets it: a key in hexadecimal digits is one of bytes.
std::string KeyBytes(const WifiNetwork& network) {
  const std::string& key = network.key;
  // Only the length decides. A WEP key of 10 or 26 digits stands for 5 or 13 bytes and a WPA key
  // of 64 digits for 32; a key of any other length is taken as text. The WEP key 6162636465, for
  // example, becomes the five bytes "abcde".
  const bool in_digits = network.security == WifiSecurity::kWep
                             ? key.size() == 10 || key.size() == 26
                             : key.size() == 64;
  if (!in_digits) return key;
  std::string bytes;
  for (size_t i = 0; i < key.size(); i += 2) {
    uint8_t byte = 0;
    std::from_chars(key.data() + i, key.data() + i + 2, byte, 16);
    bytes += static_cast<char>(byte);
  }
  return bytes;
}

// The kind of security must match as well as the key. TKIP and AES, or WPA and WPA2, are not told
// apart here, because the request is only checked for kWpa.
bool KeyMatches(const WifiNetwork& network, const JoinRequest& request) {
  enum : uint32_t { kNone = 0, kWep = 1, kWpa = 2 };
  switch (network.security) {
    case WifiSecurity::kNone:
      return request.security == kNone;
    case WifiSecurity::kWep: {
      // Kind 1 means a key of 5 bytes, any other kind one of 13. The whole length is compared, and
      // only the first of the four keys counts.
      const size_t size = request.wep_key_kind == 1 ? 5 : sizeof request.wep_keys[0];
      return request.security == kWep &&
             KeyBytes(network) == std::string_view(request.wep_keys[0], size);
    }
    case WifiSecurity::kWpaTkip:
    case WifiSecurity::kWpaAes:
    case WifiSecurity::kWpa2Tkip:
    case WifiSecurity::kWpa2Aes: {
      constexpr uint8_t kRaw = 2;
      // A raw key may contain zero bytes, so its length is fixed at 32 and not taken from the
      // text.
      const std::string_view key = request.wpa_key_form == kRaw
                                       ? std::string_view(request.wpa_key, 32)
                                       : base::FieldText(request.wpa_key);
      return request.security == kWpa && KeyBytes(network) == key;
    }
  }
  return false;
}

// What each interface does, by its name.
struct Station {
  std::optional<WifiNetwork> joined;
  bool is_access_point = false;
};

base::Mutex stations_lock;

std::map<std::string, Station, std::less<>>& Stations() REQUIRES(stations_lock) {
  // Never deleted, so that threads still running while the process exits can go on using it.
  static auto* const stations = new std::map<std::string, Station, std::less<>>;
  return *stations;
}

// Reads the interface's record afresh every 20 ms for about two seconds, and gives up at once if
// it can't be read. The wait follows the real steady clock. Call it without stations_lock, or the
// other requests would wait too.
bool WaitForLink(const char* interface_name) {
  using namespace std::chrono_literals;
  const auto deadline = std::chrono::steady_clock::now() + 2s;
  for (;;) {
    InterfaceRecord interface;
    if (GetInterface(interface_name, &interface) != 0) return false;
    if (HasLink(interface)) return true;
    if (std::chrono::steady_clock::now() > deadline) return false;
    std::this_thread::sleep_for(20ms);
  }
}

// The names that a scan is for; none means all networks.
std::vector<std::string> WantedNames(std::span<const uint8_t> request) {
  base::ByteReader reader(request);
  // The count is the byte at offset 29 and the entries begin at offset 36. Each takes 36 bytes, a
  // size and a name field, so the second begins at 72.
  reader.Block(29);
  const auto count = reader.Little<uint8_t>();
  reader.Block(6);
  std::vector<std::string> names;
  for (int i = 0; i < count && reader.ok(); ++i) {
    const auto size = reader.Little<uint32_t>();
    const auto name = reader.Block(32);
    // The size comes from the request, so it is cut to the field: 40 would give 32 characters.
    names.emplace_back(name.begin(), name.begin() + std::min<size_t>(size, name.size()));
  }
  return names;
}

int32_t Scan(const InterfaceRecord& interface, std::span<uint8_t> buffer) {
  constexpr size_t kSmallestRequest = 444;
  if (buffer.size() < kSmallestRequest) return -kInvalid;
  // The names are copied out first, because the entries written below overwrite the request.
  const std::vector<std::string> wanted = WantedNames(buffer);
  // Entries begin at offset 12, after the header and the count. The smallest buffer, 444 bytes,
  // leaves 432 and so has room for three entries of 132.
  std::span<uint8_t> room = buffer.subspan(kHeaderSize + sizeof(uint32_t));
  uint32_t count = 0;
  for (const WifiNetwork& network : NetworksInRange()) {
    // Without a link the scan succeeds with a count of 0. Networks that no longer fit are left out
    // without an error.
    if (!HasLink(interface) || room.size() < sizeof(Description)) break;
    if (!wanted.empty() && std::ranges::find(wanted, network.name) == wanted.end()) continue;
    const Description description = Describe(network);
    memcpy(room.data(), &description, sizeof description);
    room = room.subspan(sizeof description);
    ++count;
  }
  memcpy(buffer.data() + kHeaderSize, &count, sizeof count);
  return 0;
}

int32_t Join(const InterfaceRecord& interface, std::span<uint8_t> buffer) {
  JoinRequest request;
  if (buffer.size() < sizeof request) return -kInvalid;
  memcpy(&request, buffer.data(), sizeof request);
  const std::string_view name(request.name,
                              std::min<size_t>(request.name_size, sizeof request.name));

  const std::vector<WifiNetwork> networks = NetworksInRange();
  const auto network = std::ranges::find(networks, name, &WifiNetwork::name);
  // The name is looked up first, so an unknown network fails without the wait. A link that doesn't
  // come up gives the same error.
  if (network == networks.end() || !WaitForLink(interface.name)) return Failure(kNetworkNotFound);
  if (!KeyMatches(*network, request)) return Failure(kWrongKey);

  const Description description = Describe(*network);
  memcpy(buffer.data() + kHeaderSize, &description, sizeof description);
  base::Lock hold(stations_lock);
  // This is a copy, so GetSignal goes on reporting the strength that the network had when it was
  // joined.
  Stations()[interface.name].joined = *network;
  return 0;
}

int32_t GetSignal(const InterfaceRecord& interface, std::span<uint8_t> buffer) {
  constexpr size_t kQuality = 8;
  constexpr size_t kStrength = 12;
  if (buffer.size() < kStrength + sizeof(int32_t)) return -kInvalid;
  base::Lock hold(stations_lock);
  // An interface without a record gets an empty one here, which counts as not connected.
  const auto& joined = Stations()[interface.name].joined;
  if (!joined) return -kNotConnected;
  const int32_t strength = joined->signal;
  // Maps -100 to 0 and -50 to 100, and clamps what lies beyond: a strength of -60 gives 80.
  buffer[kQuality] = static_cast<uint8_t>(std::clamp(2 * (strength + 100), 0, 100));
  memcpy(buffer.data() + kStrength, &strength, sizeof strength);
  return 0;
}

int32_t StartAccessPoint(const InterfaceRecord& interface, std::span<uint8_t> buffer) {
  constexpr size_t kOffset = 144;
  constexpr uint8_t kLastChannel = 14;
  Description description;
  if (buffer.size() < kOffset + sizeof description) return -kInvalid;
  memcpy(&description, buffer.data() + kOffset, sizeof description);
  // Checked before anything is written, so a refused request leaves the buffer as it was. Channel
  // 0 passes and is replaced below.
  if (description.channel > kLastChannel) return Failure(kChannelNotAllowed);

  description.size = sizeof description;
  description.kind = 1;
  if (description.channel == 0) description.channel = 1;  // the choice was the driver's
  std::ranges::copy(interface.hardware_address, description.address);
  // The caller finds the channel and the address in use at the place where it put its settings.
  memcpy(buffer.data() + kOffset, &description, sizeof description);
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
      // Clears both parts of the record, so either code ends a joined network and an access point
      // alike.
      Stations()[interface.name] = {};
      return 0;
    }
    default:
      return -kNotSupported;
  }
}

uint64_t WifiLinkLoss(const char* interface_name) {
  base::Lock hold(stations_lock);
  const Station& station = Stations()[interface_name];
  // The access point comes first: an interface that also has a joined network reports only this.
  if (station.is_access_point) return kAccessPointFailed;
  return station.joined ? uint64_t{kStationLinkLost} : 0;
}

}  // namespace platform
