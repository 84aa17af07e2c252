// Requests to the Wi-Fi driver. Only the caller and the driver need to know what a record contains
// (platform/net/device_control.h). The calls only fill in the two words with which each record
// begins: how many bytes are passed in, and how many may be written back. Some records have a fixed
// size, for which there is a constant. All calls are safe from any thread.
//
// `interface` is a name index (net/libnet/interface_name.h). The calls return 0, the driver's error
// (a platform::WifiError or a code of net/libnet/net_error.h), or net::config::kBadDeviceRequest if
// `interface` isn't a name index, a pointer is null or a buffer is too small. Counts and pointers
// to results are written only if the call succeeds. The pointers point into the caller's buffer.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"

constexpr uint32_t KRO_NET_WLAN_DEVICE_CONFIG_SIZE = 12;
constexpr uint32_t KRO_NET_WLAN_RSSI_INFO_SIZE = 16;
constexpr uint32_t KRO_NET_WLAN_ADHOC_PARAM_SIZE = 276;
constexpr uint32_t KRO_NET_WLAN_ADHOC_JOIN_REQUEST_SIZE = 184;
constexpr uint32_t KRO_NET_WLAN_WAKE_INFO_SIZE = 4236;
constexpr uint32_t KRO_NET_WLAN_TLQ_EMU_WAKE_PATTERN_SIZE = 92;
constexpr uint32_t KRO_NET_WLAN_TLQ_EMU_WAKE_INFO_SIZE = 372;
constexpr uint32_t KRO_NET_WLAN_AP_SETTINGS_SIZE = 276;
constexpr uint32_t KRO_NET_WLAN_DEVICE_INFO_SIZE = 56;
constexpr uint32_t KRO_NET_WLAN_ANTENNA_SETTING_SIZE = 12;

int32_t kroNetConfigWlanGetDeviceConfig(int32_t interface, void* config);
int32_t kroNetConfigWlanSetDeviceConfig(int32_t interface, void* config);

// Scans for Wi-Fi networks. The request is copied into `buffer`, where the driver's answer then
// replaces it: `count` networks, which begin at `entries`.
int32_t kroNetConfigWlanScan(int32_t interface, const void* request, uint32_t request_size,
                             void* buffer, uint32_t buffer_size, const uint8_t** entries,
                             int32_t* count);
int32_t kroNetConfigWlanBackgroundScanStart(int32_t interface, void* request, uint32_t size);
int32_t kroNetConfigWlanBackgroundScanQuery(int32_t interface, void* buffer, uint32_t size,
                                            const uint8_t** entries, int32_t* count);
int32_t kroNetConfigWlanBackgroundScanStop(int32_t interface);

// Looks for a network and joins it. The request has 192 bytes, followed by up to two blocks of
// information elements, each of up to 1,024 bytes. It is copied into `buffer`, where the answer
// then replaces it: `result` is the description of the joined network.
int32_t kroNetConfigWlanInfraScanJoin(int32_t interface, const void* request, void* buffer,
                                      uint32_t size, const uint8_t** result);
int32_t kroNetConfigWlanInfraLeave(int32_t interface);
int32_t kroNetConfigWlanInfraGetRssiInfo(int32_t interface, void* info);

int32_t kroNetConfigWlanAdhocCreate(int32_t interface, void* parameters);
int32_t kroNetConfigWlanAdhocJoin(int32_t interface, void* parameters);
int32_t kroNetConfigWlanAdhocLeave(int32_t interface);
int32_t kroNetConfigWlanAdhocScanJoin(int32_t interface, const void* request, void* buffer,
                                      uint32_t size, const uint8_t** result);
int32_t kroNetConfigWlanAdhocSetExtInfoElement(int32_t interface, void* element, uint32_t size);
int32_t kroNetConfigWlanAdhocSetWakeOnWlan(int32_t interface, void* pattern, uint32_t size);
int32_t kroNetConfigWlanAdhocClearWakeOnWlan(int32_t interface);
int32_t kroNetConfigWlanAdhocGetWakeOnWlanInfo(int32_t interface, void* info);
int32_t kroNetConfigWlanAdhocTlqEmuSetWakeOnWlan(int32_t interface, void* pattern);
int32_t kroNetConfigWlanAdhocTlqEmuClearWakeOnWlan(int32_t interface);
int32_t kroNetConfigWlanAdhocTlqEmuGetWakeOnWlanInfo(int32_t interface, void* info);

// Starts the access point. The driver completes the network's description at the end of `settings`.
int32_t kroNetConfigWlanApStart(int32_t interface, void* settings);
int32_t kroNetConfigWlanApStop(int32_t interface);

int32_t kroNetConfigWlanDiagGetDeviceInfo(int32_t interface, void* info);
int32_t kroNetConfigWlanDiagSetAntenna(int32_t interface, void* setting);
