#include "net/netctl/netctl_scan.h"

#include <algorithm>
#include <bit>

#include "net/netctl/context.h"

using namespace net::ctl;

namespace {

KroNetEtherAddr BssidOf(const ScanEntry& entry) {
  return std::bit_cast<KroNetEtherAddr>(entry.network.address);
}

KroNetCtlScanInfo InfoOf(const ScanEntry& entry, uint64_t time) {
  const platform::WifiDescription& network = entry.network;
  KroNetCtlScanInfo info = {};
  info.scan_time = time;
  info.bssid = BssidOf(entry);
  std::ranges::copy(network.name.text(), info.ssid);
  info.ssid_length = static_cast<uint32_t>(network.name.text().size());
  info.security = net::SecurityOf(network);
  info.signal = network.signal;
  info.driver_value = network.driver_value;
  info.channel = network.channel;
  info.accumulated_time = time;
  return info;
}

// The buffers into which a caller wants an entry to be written.
struct Output {
  int32_t Fill(const ScanEntry& entry, uint64_t time) const {
    *info = InfoOf(entry, time);
    if (elements != nullptr && elements_size != nullptr) {
      *elements_size = std::min(*elements_size, static_cast<uint32_t>(entry.elements.size()));
      std::ranges::copy(entry.elements.first(*elements_size), static_cast<uint8_t*>(elements));
    }
    return 0;
  }

  KroNetCtlScanInfo* info;
  void* elements;
  uint32_t* elements_size;
};

int32_t GetBssids(ScanKind kind, KroNetEtherAddr* bssids, uint32_t capacity) {
  const TheNetCtl::Call control({capacity == 0 ? nullptr : bssids});
  if (!control) return control.error();
  return control->inetInfo.scanner.Read(kind, [=](ScanResults results) {
    uint32_t count = 0;
    for (auto entry = results.Next(); entry && count < capacity; entry = results.Next()) {
      bssids[count++] = BssidOf(*entry);
    }
    return static_cast<int32_t>(count);
  });
}

int32_t GetByBssid(ScanKind kind, const KroNetEtherAddr* bssid, const Output& output) {
  const TheNetCtl::Call control({bssid, output.info});
  if (!control) return control.error();
  return control->inetInfo.scanner.Read(kind, [&](ScanResults results) {
    while (const auto entry = results.Next()) {
      if (BssidOf(*entry) == *bssid) return output.Fill(*entry, results.time());
    }
    return KRO_NET_CTL_ERROR_BSSID_NOT_FOUND;
  });
}

}  // namespace

int32_t kroNetCtlScanHul(const char* const* ssids, uint32_t count,
                         const KroNetCtlScanParam* parameters) {
  const TheNetCtl::Call control;
  if (!control) return control.error();
  const int32_t result = control->inetInfo.scanner.Request(ssids, count, parameters);
  if (result == 0) control->inetInfo.Post(net::kScanRequest);
  return result;
}

int32_t kroNetCtlGetScanInfoBssidHul(KroNetEtherAddr* bssids, uint32_t capacity) {
  return GetBssids(ScanKind::kAll, bssids, capacity);
}

int32_t kroNetCtlGetScanInfoByBssidHul(const KroNetEtherAddr* bssid, KroNetCtlScanInfo* info,
                                       void* elements, uint32_t* elements_size) {
  return GetByBssid(ScanKind::kAll, bssid, {info, elements, elements_size});
}

int32_t kroNetCtlGetScanInfoForSsidScanHul(KroNetCtlScanInfo* info, void* elements,
                                           uint32_t* elements_size) {
  const TheNetCtl::Call control({info});
  if (!control) return control.error();
  const Output output = {info, elements, elements_size};
  return control->inetInfo.scanner.Read(ScanKind::kOneSsid, [&](ScanResults results) {
    const auto entry = results.Next();
    return entry ? output.Fill(*entry, results.time()) : KRO_NET_CTL_ERROR_SSID_NOT_FOUND;
  });
}

int32_t kroNetCtlGetScanInfoBssidForSsidListScanHul(KroNetEtherAddr* bssids, uint32_t capacity) {
  return GetBssids(ScanKind::kSsidList, bssids, capacity);
}

int32_t kroNetCtlGetScanInfoForSsidListScanHul(const KroNetEtherAddr* bssid,
                                               KroNetCtlScanInfo* info, void* elements,
                                               uint32_t* elements_size) {
  return GetByBssid(ScanKind::kSsidList, bssid, {info, elements, elements_size});
}
