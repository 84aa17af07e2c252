// A domain name as a text: labels with dots between them and none at the end.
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

  // Returns the name of a host, or nothing if no query could ask for it: if the text is longer than
  // kLongest, or one of its labels is empty or has more than 63 characters. One final dot is
  // allowed.
  static std::optional<Name> OfHost(std::string_view host);
  // Returns the name with which a query asks for the host of an address: "4.3.2.1.in-addr.arpa" for
  // 1.2.3.4.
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
