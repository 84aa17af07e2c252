// The scan that has been asked for, and the results of the last scan of each kind. Only the files
// of this folder use it.
//
// The driver writes its entries one behind the other: a platform::WifiDescription, then the
// network's information elements. One that doesn't fit into the buffer ends the list.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "base/byte_reader.h"
#include "base/mutex.h"
#include "net/netctl/netctl_scan.h"
#include "platform/net/wifi_records.h"

namespace net::ctl {

enum class ScanKind { kAll, kOneSsid, kSsidList };

struct ScanEntry {
  platform::WifiDescription network;
  std::span<const uint8_t> elements;
};

// Walks over what a scan has found.
class ScanResults {
 public:
  ScanResults() = default;
  ScanResults(std::span<const uint8_t> entries, int32_t count, uint64_t time)
      : entries_(entries), count_(count), time_(time) {}

  std::optional<ScanEntry> Next();
  uint64_t time() const { return time_; }

 private:
  base::ByteReader entries_{{}};
  int32_t count_ = 0;
  uint64_t time_ = 0;
};

class Scanner {
 public:
  // For any thread: notes what the next scan is for.
  int32_t Request(const char* const* ssids, uint32_t count, const KroNetCtlScanParam* parameters)
      EXCLUDES(lock_);

  // For any thread: gives the results to `read`, under the lock that keeps the next scan out.
  template <typename Work>
  int32_t Read(ScanKind kind, Work read) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    if (running_ == kind) return KRO_NET_CTL_ERROR_SCAN_RUNNING;
    return read(results_[static_cast<size_t>(kind)]);
  }

  // For the state thread, a scan in three steps. Begin returns the driver's request: for the SSIDs
  // that were asked for, or for all networks. From then to End, requests are refused. A scan that
  // has not been Run has found nothing.
  platform::WifiScanRequest Begin(bool for_all) EXCLUDES(lock_);
  int32_t Run(const platform::WifiScanRequest& request) EXCLUDES(lock_);
  void End() EXCLUDES(lock_);

 private:
  static platform::WifiScanRequest DefaultRequest();
  std::span<uint8_t> BufferOf(ScanKind kind);

  base::Mutex lock_;
  platform::WifiScanRequest requested_ GUARDED_BY(lock_) = DefaultRequest();
  std::optional<ScanKind> running_ GUARDED_BY(lock_);
  std::array<ScanResults, 3> results_ GUARDED_BY(lock_);

  // The driver's while a scan of that kind runs, else read under the lock.
  uint8_t for_all_[35'008];
  uint8_t for_one_ssid_[4'288];
  uint8_t for_ssid_list_[35'008];
};

}  // namespace net::ctl
