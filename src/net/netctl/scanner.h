// The scan that has been asked for, and the results of the last scan of each kind. Only the files
// of this folder use it.
//
// The driver writes its entries one after the other. Each is a platform::WifiDescription, followed
// by the network's information elements. An entry that doesn't fit into the buffer ends the list.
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

// Iterates over the networks that a scan has found.
class ScanResults {
 public:
  ScanResults() = default;
  ScanResults(std::span<const uint8_t> entries, int32_t count, uint64_t time)
      : entries_(entries), count_(count), time_(time) {}

  // Returns the next network, or nothing after the last.
  std::optional<ScanEntry> Next();
  uint64_t time() const { return time_; }

 private:
  base::ByteReader entries_{{}};
  int32_t count_ = 0;
  uint64_t time_ = 0;
};

// Each kind of scan has a buffer of its own. The driver writes into it while a scan of that kind
// runs; at all other times it is read under the lock.
class Scanner {
 public:
  // Stores what the next scan has to look for. Any thread may call it.
  int32_t Request(const char* const* ssids, uint32_t count, const KroNetCtlScanParam* parameters)
      EXCLUDES(lock_);

  // Calls `read` with the results of the last scan of this kind, under the lock, so that the next
  // scan can't replace them during the call. Returns what `read` returns, or
  // KRO_NET_CTL_ERROR_SCAN_RUNNING. Any thread may call it.
  template <typename Work>
  int32_t Read(ScanKind kind, Work read) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    if (running_ == kind) return KRO_NET_CTL_ERROR_SCAN_RUNNING;
    return read(results_[static_cast<size_t>(kind)]);
  }

  // Begins a scan, on the state thread, and returns the request for the driver: for all networks,
  // or for what was asked for last. Until End is called, Request refuses further requests.
  platform::WifiScanRequest Begin(bool for_all) EXCLUDES(lock_);
  // Lets the driver make the scan that Begin has prepared, and keeps what it finds. If Run isn't
  // called or fails, the scan has no results.
  int32_t Run(const platform::WifiScanRequest& request) EXCLUDES(lock_);
  // Ends the scan, so that its results can be read.
  void End() EXCLUDES(lock_);

 private:
  static platform::WifiScanRequest DefaultRequest();
  std::span<uint8_t> BufferOf(ScanKind kind);

  base::Mutex lock_;
  platform::WifiScanRequest requested_ GUARDED_BY(lock_) = DefaultRequest();
  std::optional<ScanKind> running_ GUARDED_BY(lock_);
  std::array<ScanResults, 3> results_ GUARDED_BY(lock_);

  uint8_t for_all_[35'008];
  uint8_t for_one_ssid_[4'288];
  uint8_t for_ssid_list_[35'008];
};

}  // namespace net::ctl
