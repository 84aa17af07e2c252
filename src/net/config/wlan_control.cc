#include "net/config/wlan_control.h"

#include <cstring>
#include <optional>

#include "base/byte_reader.h"
#include "net/config/driver_request.h"
#include "platform/net/device_control.h"

namespace net::config {
namespace {

// Request codes that no driver here knows, so platform::DeviceCode doesn't have them.
enum Code : uint32_t {
  kGetDeviceConfig = 0x40100001,
  kSetDeviceConfig = 0x60100001,
  kStartBackgroundScan = 0x50100002,
  kStopBackgroundScan = 0x50100003,
  kQueryBackgroundScan = 0x50100004,
  kAdhocJoin = 0x50120001,
  kAdhocLeave = 0x50120002,
  kAdhocCreate = 0x50120003,
  kAdhocScanJoin = 0x50120004,
  kAdhocSetElement = 0x60120002,
  kSetWakePattern = 0x60120003,  // a request without a buffer clears it
  kGetWakeInfo = 0x40120003,
  kSetTlqEmuWakePattern = 0x60120004,  // a request without a buffer clears it
  kGetTlqEmuWakeInfo = 0x40120004,
  kGetDeviceInfo = 0x40180001,
  kSetAntenna = 0x60180002,
};

// What every buffer begins with.
struct Header {
  uint32_t bytes_in;
  uint32_t bytes_out;
};

int32_t Request(int32_t interface, uint32_t code, void* buffer, uint32_t size, Header header) {
  if (buffer == nullptr || size < sizeof header) return kBadDeviceRequest;
  memcpy(buffer, &header, sizeof header);
  return _kro_net_control(interface, code, {static_cast<uint8_t*>(buffer), size});
}

int32_t Put(int32_t interface, uint32_t code, void* record, uint32_t size) {
  return Request(interface, code, record, size, {size, 0});
}

int32_t Get(int32_t interface, uint32_t code, void* record, uint32_t size) {
  return Request(interface, code, record, size, {0, size});
}

// Makes a request whose answer replaces it in `buffer`. `answer` is what follows the header.
int32_t Ask(int32_t interface, uint32_t code, const void* request, uint32_t request_size,
            void* buffer, uint32_t size, const uint8_t** answer) {
  if (buffer == nullptr || answer == nullptr || request_size > size) return kBadDeviceRequest;
  if (request_size != 0) {
    if (request == nullptr) return kBadDeviceRequest;
    memmove(buffer, request, request_size);
  }
  const int32_t result = Request(interface, code, buffer, size, {request_size, size});
  if (result >= 0) *answer = static_cast<const uint8_t*>(buffer) + sizeof(Header);
  return result;
}

// Makes a request like Ask. Its answer is a count and that many entries.
int32_t AskForList(int32_t interface, uint32_t code, const void* request, uint32_t request_size,
                   void* buffer, uint32_t size, const uint8_t** entries, int32_t* count) {
  if (entries == nullptr || count == nullptr || size < sizeof(Header) + sizeof *count) {
    return kBadDeviceRequest;
  }
  const uint8_t* answer = nullptr;
  const int32_t result = Ask(interface, code, request, request_size, buffer, size, &answer);
  if (result < 0) return result;
  memcpy(count, answer, sizeof *count);
  *entries = answer + sizeof *count;
  return result;
}

// Returns the size of a join request with its information elements, or nothing if an element is too
// long. Byte 8 of the request has a bit for each of the two elements that may follow, and its last
// two words are their sizes.
std::optional<uint32_t> JoinRequestSize(const uint8_t* request) {
  constexpr uint32_t kFixedSize = 192;
  constexpr uint32_t kLongestElement = 1024;
  const uint8_t present = request[sizeof(Header)];
  base::ByteReader sizes(std::span(request, kFixedSize).last(2 * sizeof(uint32_t)));
  uint32_t total = kFixedSize;
  for (const uint8_t element : {0x1, 0x2}) {
    const auto size = sizes.Little<uint32_t>();
    if ((present & element) == 0) continue;
    if (size > kLongestElement) return {};
    total += size;
  }
  return total;
}

}  // namespace
}  // namespace net::config

using namespace net::config;

int32_t kroNetConfigWlanGetDeviceConfig(int32_t interface, void* config) {
  return Get(interface, kGetDeviceConfig, config, KRO_NET_WLAN_DEVICE_CONFIG_SIZE);
}

int32_t kroNetConfigWlanSetDeviceConfig(int32_t interface, void* config) {
  return Put(interface, kSetDeviceConfig, config, KRO_NET_WLAN_DEVICE_CONFIG_SIZE);
}

int32_t kroNetConfigWlanScan(int32_t interface, const void* request, uint32_t request_size,
                             void* buffer, uint32_t buffer_size, const uint8_t** entries,
                             int32_t* count) {
  return AskForList(interface, platform::kWifiScan, request, request_size, buffer, buffer_size,
                    entries, count);
}

int32_t kroNetConfigWlanBackgroundScanStart(int32_t interface, void* request, uint32_t size) {
  return Put(interface, kStartBackgroundScan, request, size);
}

int32_t kroNetConfigWlanBackgroundScanQuery(int32_t interface, void* buffer, uint32_t size,
                                            const uint8_t** entries, int32_t* count) {
  return AskForList(interface, kQueryBackgroundScan, nullptr, 0, buffer, size, entries, count);
}

int32_t kroNetConfigWlanBackgroundScanStop(int32_t interface) {
  return _kro_net_control(interface, kStopBackgroundScan);
}

int32_t kroNetConfigWlanInfraScanJoin(int32_t interface, const void* request, void* buffer,
                                      uint32_t size, const uint8_t** result) {
  if (request == nullptr) return kBadDeviceRequest;
  const auto request_size = JoinRequestSize(static_cast<const uint8_t*>(request));
  if (!request_size) return kBadDeviceRequest;
  return Ask(interface, platform::kWifiJoin, request, *request_size, buffer, size, result);
}

int32_t kroNetConfigWlanInfraLeave(int32_t interface) {
  return _kro_net_control(interface, platform::kWifiLeave);
}

int32_t kroNetConfigWlanInfraGetRssiInfo(int32_t interface, void* info) {
  return Get(interface, platform::kWifiGetSignal, info, KRO_NET_WLAN_RSSI_INFO_SIZE);
}

int32_t kroNetConfigWlanAdhocCreate(int32_t interface, void* parameters) {
  return Put(interface, kAdhocCreate, parameters, KRO_NET_WLAN_ADHOC_PARAM_SIZE);
}

int32_t kroNetConfigWlanAdhocJoin(int32_t interface, void* parameters) {
  return Put(interface, kAdhocJoin, parameters, KRO_NET_WLAN_ADHOC_PARAM_SIZE);
}

int32_t kroNetConfigWlanAdhocLeave(int32_t interface) {
  return _kro_net_control(interface, kAdhocLeave);
}

int32_t kroNetConfigWlanAdhocScanJoin(int32_t interface, const void* request, void* buffer,
                                      uint32_t size, const uint8_t** result) {
  return Ask(interface, kAdhocScanJoin, request, KRO_NET_WLAN_ADHOC_JOIN_REQUEST_SIZE, buffer, size,
             result);
}

int32_t kroNetConfigWlanAdhocSetExtInfoElement(int32_t interface, void* element, uint32_t size) {
  return Put(interface, kAdhocSetElement, element, size);
}

int32_t kroNetConfigWlanAdhocSetWakeOnWlan(int32_t interface, void* pattern, uint32_t size) {
  return Put(interface, kSetWakePattern, pattern, size);
}

int32_t kroNetConfigWlanAdhocClearWakeOnWlan(int32_t interface) {
  return _kro_net_control(interface, kSetWakePattern);
}

int32_t kroNetConfigWlanAdhocGetWakeOnWlanInfo(int32_t interface, void* info) {
  return Get(interface, kGetWakeInfo, info, KRO_NET_WLAN_WAKE_INFO_SIZE);
}

int32_t kroNetConfigWlanAdhocTlqEmuSetWakeOnWlan(int32_t interface, void* pattern) {
  return Put(interface, kSetTlqEmuWakePattern, pattern, KRO_NET_WLAN_TLQ_EMU_WAKE_PATTERN_SIZE);
}

int32_t kroNetConfigWlanAdhocTlqEmuClearWakeOnWlan(int32_t interface) {
  return _kro_net_control(interface, kSetTlqEmuWakePattern);
}

int32_t kroNetConfigWlanAdhocTlqEmuGetWakeOnWlanInfo(int32_t interface, void* info) {
  return Get(interface, kGetTlqEmuWakeInfo, info, KRO_NET_WLAN_TLQ_EMU_WAKE_INFO_SIZE);
}

int32_t kroNetConfigWlanApStart(int32_t interface, void* settings) {
  constexpr uint32_t kSize = KRO_NET_WLAN_AP_SETTINGS_SIZE;
  return Request(interface, platform::kWifiStartAccessPoint, settings, kSize, {kSize, kSize});
}

int32_t kroNetConfigWlanApStop(int32_t interface) {
  return _kro_net_control(interface, platform::kWifiStopAccessPoint);
}

int32_t kroNetConfigWlanDiagGetDeviceInfo(int32_t interface, void* info) {
  return Get(interface, kGetDeviceInfo, info, KRO_NET_WLAN_DEVICE_INFO_SIZE);
}

int32_t kroNetConfigWlanDiagSetAntenna(int32_t interface, void* setting) {
  return Put(interface, kSetAntenna, setting, KRO_NET_WLAN_ANTENNA_SETTING_SIZE);
}
