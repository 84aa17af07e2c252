// Requests to the Wi-Fi driver. Their records are a matter between the caller and the driver
// (platform/net/device_control.h); the calls only fill in the two words that each begins with: the
// bytes handed in, and the bytes that may be written back. Safe from any thread.
//
// `interface` is a name index (net/libnet/interface_name.h). Results: 0;
// net::config::kBadDeviceRequest for what is no name index, a null pointer or a buffer that is too
// small; else the driver's, a platform::WifiError or a code of net/libnet/net_error.h. Result
// pointers and counts are written only on success; they point into the caller's buffer.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"

// The sizes of the records that have a fixed one.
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

// The request is copied into `buffer`, where the answer then overwrites it.
int32_t kroNetConfigWlanScan(int32_t interface, const void* request, uint32_t request_size,
                             void* buffer, uint32_t buffer_size, const uint8_t** entries,
                             int32_t* count);
int32_t kroNetConfigWlanBackgroundScanStart(int32_t interface, void* request, uint32_t size);
int32_t kroNetConfigWlanBackgroundScanQuery(int32_t interface, void* buffer, uint32_t size,
                                            const uint8_t** entries, int32_t* count);
int32_t kroNetConfigWlanBackgroundScanStop(int32_t interface);

// The request has 192 bytes and the information elements that it announces, up to 1,024 bytes each.
// It is copied as for a scan; `result` is the description of the joined network.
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

// The driver writes the description of the started access point into `settings`.
int32_t kroNetConfigWlanApStart(int32_t interface, void* settings);
int32_t kroNetConfigWlanApStop(int32_t interface);

int32_t kroNetConfigWlanDiagGetDeviceInfo(int32_t interface, void* info);
int32_t kroNetConfigWlanDiagSetAntenna(int32_t interface, void* setting);
