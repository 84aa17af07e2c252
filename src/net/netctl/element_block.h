// A copy of a caller's information elements, for a request to the Wi-Fi driver that is made later.
// Only the files of this folder use it.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>

#include "net/netctl/connect_conf.h"
#include "platform/net/wifi_records.h"

namespace net::ctl {

class ElementBlock {
 public:
  ElementBlock() = default;
  // Copies the elements. The block stays empty if there are none, or more than 1,024 bytes.
  explicit ElementBlock(const KroNetCtlElements& elements) {
    if (elements.data == nullptr || elements.length > sizeof bytes_) return;
    size_ = elements.length;
    memcpy(bytes_, elements.data, size_);
  }

  std::span<const uint8_t> bytes() const { return {bytes_, size_}; }

 private:
  uint8_t bytes_[platform::kMostWifiElements] = {};
  size_t size_ = 0;
};

}  // namespace net::ctl
