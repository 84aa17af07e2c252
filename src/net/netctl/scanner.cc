#include "net/netctl/scanner.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <numeric>

#include "net/config/wlan_control.h"
#include "net/libnet/clock.h"
#include "net/libnet/interface_name.h"
#include "net/netctl/element_block.h"

namespace net::ctl {
namespace {

using platform::WifiName;
using platform::WifiScanRequest;

ScanKind KindOf(const WifiScanRequest& request) {
  if (request.name_count == 0) return ScanKind::kAll;
  return request.name_count == 1 ? ScanKind::kOneSsid : ScanKind::kSsidList;
}

void SetNames(WifiScanRequest& request, std::span<const char* const> ssids) {
  std::ranges::fill(request.names, WifiName{});
  request.name_count = static_cast<uint8_t>(ssids.size());
  std::ranges::transform(ssids, request.names, [](const char* ssid) {
    return WifiName::Of({ssid, strnlen(ssid, sizeof WifiName::characters)});
  });
}

void SetParameters(WifiScanRequest& request, const KroNetCtlScanParam& parameters) {
  request.options = 0;
  std::ranges::fill(request.timing, 0);
  if ((parameters.options & KRO_NET_CTL_SCAN_WITH_TIMING) != 0) {
    request.options |= WifiScanRequest::kWithTiming;
    std::ranges::copy(parameters.timing, request.timing);
  }
  const bool with_elements = (parameters.options & KRO_NET_CTL_SCAN_WITH_ELEMENTS) != 0;
  const ElementBlock elements = with_elements ? ElementBlock(parameters.elements) : ElementBlock();
  std::ranges::copy(elements.bytes(), request.elements);
  request.elements_size = static_cast<uint32_t>(elements.bytes().size());
  if (request.elements_size != 0) request.options |= WifiScanRequest::kWithElements;
}

}  // namespace

std::optional<ScanEntry> ScanResults::Next() {
  if (count_ <= 0) return std::nullopt;
  ScanEntry entry;
  const auto description = entries_.Block(sizeof entry.network);
  if (!entries_.ok()) return std::nullopt;
  memcpy(&entry.network, description.data(), description.size());
  if (entry.network.size < description.size()) return std::nullopt;

  const auto rest = entries_.Block(entry.network.size - description.size());
  if (!entries_.ok()) return std::nullopt;
  entry.elements = rest.first(std::min<size_t>(rest.size(), entry.network.elements_size));
  --count_;
  return entry;
}

WifiScanRequest Scanner::DefaultRequest() {
  WifiScanRequest request = {};
  request.driver_value0 = 1;
  std::iota(std::begin(request.channels), std::end(request.channels), 1);
  request.driver_value1 = 1;
  std::ranges::fill(request.driver_values, 100);
  return request;
}

int32_t Scanner::Request(const char* const* ssids, uint32_t count,
                         const KroNetCtlScanParam* parameters) {
  if (parameters != nullptr && parameters->size != KRO_NET_CTL_SCAN_PARAM_SIZE) {
    return KRO_NET_CTL_ERROR_SCAN_PARAM_SIZE;
  }
  if (count > std::extent_v<decltype(WifiScanRequest::names)>) {
    return KRO_NET_CTL_ERROR_TOO_MANY_SSIDS;
  }
  for (uint32_t i = 0; i < count; ++i) {
    if (ssids == nullptr || ssids[i] == nullptr) return KRO_NET_CTL_ERROR_NULL;
    if (*ssids[i] == '\0') return KRO_NET_CTL_ERROR_EMPTY_SSID;
  }

  base::Lock hold(lock_);
  if (running_) return KRO_NET_CTL_ERROR_BUSY;
  SetNames(requested_, {ssids, count});
  if (parameters != nullptr) SetParameters(requested_, *parameters);
  return 0;
}

WifiScanRequest Scanner::Begin(bool for_all) {
  base::Lock hold(lock_);
  WifiScanRequest request = requested_;
  if (for_all) SetNames(request, {});
  running_ = KindOf(request);
  results_[static_cast<size_t>(*running_)] = {};
  return request;
}

int32_t Scanner::Run(const WifiScanRequest& request) {
  const ScanKind kind = KindOf(request);
  const std::span<uint8_t> buffer = BufferOf(kind);
  const uint8_t* entries = nullptr;
  int32_t count = 0;
  const int32_t result = kroNetConfigWlanScan(
      KRO_NET_IF_WLAN0, &request, offsetof(WifiScanRequest, elements) + request.elements_size,
      buffer.data(), static_cast<uint32_t>(buffer.size()), &entries, &count);
  if (result < 0) return result;

  base::Lock hold(lock_);
  results_[static_cast<size_t>(kind)] =
      ScanResults(buffer.subspan(entries - buffer.data()), count, MonotonicTime());
  return 0;
}

void Scanner::End() {
  base::Lock hold(lock_);
  running_.reset();
}

std::span<uint8_t> Scanner::BufferOf(ScanKind kind) {
  if (kind == ScanKind::kAll) return for_all_;
  if (kind == ScanKind::kOneSsid) return for_one_ssid_;
  return for_ssid_list_;
}

}  // namespace net::ctl
