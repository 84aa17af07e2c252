// Scans for Wi-Fi networks. A request returns at once; network control (netctl.h) runs the scan in
// whatever state it is, and tells its callbacks with KRO_NET_CTL_CAUSE_SCAN_DONE.
//
// There are three kinds of scan: for all networks, for one SSID, for a list of 2 to 10. Each kind
// keeps its results until its next scan; while that runs, its getters give
// KRO_NET_CTL_ERROR_SCAN_RUNNING. Safe from any thread. Results: netctl_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "net/netctl/connect_conf.h"
#include "net/netctl/netctl_error.h"

// What callers write into `size`, whatever the size of a pointer makes of the record.
constexpr uint32_t KRO_NET_CTL_SCAN_PARAM_SIZE = 72;

enum KroNetCtlScanOption : uint32_t {
  KRO_NET_CTL_SCAN_WITH_TIMING = 0x1,
  KRO_NET_CTL_SCAN_WITH_ELEMENTS = 0x2,
};

struct KroNetCtlScanParam {
  uint32_t size;
  uint32_t options;
  uint32_t timing[8];  // the driver's
  KroNetCtlElements elements;
  uint32_t unused[2];
  uint8_t reserved[16];
};

// Times are microseconds of the monotonic clock, at the end of the scan.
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

// An SSID counts up to its 32nd character. Without `parameters`, those of the last request hold.
int32_t kroNetCtlScanHul(const char* const* ssids, uint32_t count,
                         const KroNetCtlScanParam* parameters);

// The BSSID getters return how many they have written. The others also copy the network's
// information elements if they are given room: `elements_size` says how much, and then how much of
// it is used.

// Of the scan for all networks.
int32_t kroNetCtlGetScanInfoBssidHul(KroNetEtherAddr* bssids, uint32_t capacity);
int32_t kroNetCtlGetScanInfoByBssidHul(const KroNetEtherAddr* bssid, KroNetCtlScanInfo* info,
                                       void* elements, uint32_t* elements_size);
// Of the scan for one SSID: the first network that it has found.
int32_t kroNetCtlGetScanInfoForSsidScanHul(KroNetCtlScanInfo* info, void* elements,
                                           uint32_t* elements_size);
// Of the scan for a list.
int32_t kroNetCtlGetScanInfoBssidForSsidListScanHul(KroNetEtherAddr* bssids, uint32_t capacity);
int32_t kroNetCtlGetScanInfoForSsidListScanHul(const KroNetEtherAddr* bssid,
                                               KroNetCtlScanInfo* info, void* elements,
                                               uint32_t* elements_size);
