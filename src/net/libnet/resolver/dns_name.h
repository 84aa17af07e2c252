// A domain name as text: labels with dots between them and none at the end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "net/libnet/address.h"

namespace net::dns {

class Name {
 public:
  static constexpr size_t kLongest = 255;

  // Returns `host` as a name, or nothing if it isn't a valid one: if it is longer than kLongest, or
  // has a label that is empty or longer than 63 characters. One final dot is allowed.
  static std::optional<Name> OfHost(std::string_view host);
  // Returns the name for a reverse lookup: "4.3.2.1.in-addr.arpa" for 1.2.3.4.
  static Name OfAddress(KroNetInAddr address);

  // Adds a label at the end. Returns false, and adds nothing, if the name would become too long.
  bool Append(std::string_view label);

  std::string_view text() const { return {text_, size_}; }
  // Compares without regard to case.
  bool operator==(const Name& other) const;

 private:
  char text_[kLongest] = {};
  uint8_t size_ = 0;
};

}  // namespace net::dns
