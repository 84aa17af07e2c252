// Scans for Wi-Fi networks. A request returns immediately. Network control (netctl.h) makes the
// scan, whatever state it is in, and then calls its callbacks with KRO_NET_CTL_CAUSE_SCAN_DONE.
// Nothing in this process calls these functions: network control makes its own scans without them.
//
// There are three kinds of scan: for all networks, for one SSID, and for a list of 2 to 10 SSIDs.
// The results of each kind are kept until the next scan of that kind begins. While that runs, the
// functions that read them return KRO_NET_CTL_ERROR_SCAN_RUNNING.
//
// The functions that list BSSIDs return how many they have written. The others describe one
// network, and also copy its information elements if `elements` and `elements_size` aren't null:
// `elements_size` is first the size of that buffer, and then the number of bytes that were copied.
//
// All calls are safe from any thread. Results: netctl_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "net/netctl/connect_conf.h"
#include "net/netctl/netctl_error.h"

// The value that KroNetCtlScanParam::size must have. It isn't the size of the record here, because
// that depends on the size of a pointer.
constexpr uint32_t KRO_NET_CTL_SCAN_PARAM_SIZE = 72;

enum KroNetCtlScanOption : uint32_t {
  KRO_NET_CTL_SCAN_WITH_TIMING = 0x1,
  KRO_NET_CTL_SCAN_WITH_ELEMENTS = 0x2,
};

struct KroNetCtlScanParam {
  uint32_t size;
  uint32_t options;
  uint32_t timing[8];  // passed to the driver unchanged
  KroNetCtlElements elements;
  uint32_t unused[2];
  uint8_t reserved[16];
};

// A network that a scan has found. `scan_time` and `accumulated_time` are both the time at which
// the scan ended, in microseconds of the monotonic clock.
struct KroNetCtlScanInfo {
  uint8_t reserved0[8];
  uint64_t scan_time;
  KroNetEtherAddr bssid;
  uint8_t reserved1[2];
  char ssid[32];
  uint8_t reserved2[8];
  uint32_t ssid_length;
  int32_t security;  // KroNetWifiSecurity
  int32_t signal;    // dBm
  uint32_t driver_value;
  uint32_t channel;
  uint8_t reserved3[4];
  uint64_t accumulated_time;
  uint8_t reserved4[8];
};

// Asks for a scan: for all networks if `count` is 0, and otherwise for those SSIDs. Only the first
// 32 characters of an SSID are used. If `parameters` is null, those of the last request are used.
int32_t kroNetCtlScanHul(const char* const* ssids, uint32_t count,
                         const KroNetCtlScanParam* parameters);

// Lists the networks that the scan for all networks has found.
int32_t kroNetCtlGetScanInfoBssidHul(KroNetEtherAddr* bssids, uint32_t capacity);
// Describes one network that the scan for all networks has found.
int32_t kroNetCtlGetScanInfoByBssidHul(const KroNetEtherAddr* bssid, KroNetCtlScanInfo* info,
                                       void* elements, uint32_t* elements_size);
// Describes the first network that the scan for one SSID has found.
int32_t kroNetCtlGetScanInfoForSsidScanHul(KroNetCtlScanInfo* info, void* elements,
                                           uint32_t* elements_size);
// Lists the networks that the scan for a list of SSIDs has found.
int32_t kroNetCtlGetScanInfoBssidForSsidListScanHul(KroNetEtherAddr* bssids, uint32_t capacity);
// Describes one network that the scan for a list of SSIDs has found.
int32_t kroNetCtlGetScanInfoForSsidListScanHul(const KroNetEtherAddr* bssid,
                                               KroNetCtlScanInfo* info, void* elements,
                                               uint32_t* elements_size);
