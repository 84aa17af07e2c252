#include "net/libnet/resolver/dns_name.h"

#include <algorithm>
#include <string>

#include "base/text.h"

namespace net::dns {

std::optional<Name> Name::OfHost(std::string_view host) {
  constexpr size_t kLongestLabel = 63;
  if (host.size() > kLongest) return std::nullopt;
  Name name;
  do {
    const std::string_view label = base::TakeUntil(&host, '.');
    if (label.empty() || label.size() > kLongestLabel) return std::nullopt;
    name.Append(label);
  } while (!host.empty());
  return name;
}

Name Name::OfAddress(KroNetInAddr address) {
  Name name;
  for (int shift = 0; shift < 32; shift += 8) {
    name.Append(std::to_string(kroNetNtohl(address) >> shift & 0xff));
  }
  name.Append("in-addr");
  name.Append("arpa");
  return name;
}

bool Name::Append(std::string_view label) {
  const size_t start = size_ == 0 ? 0 : size_ + 1u;
  if (start + label.size() > kLongest) return false;
  if (size_ != 0) text_[size_] = '.';
  std::ranges::copy(label, text_ + start);
  size_ = static_cast<uint8_t>(start + label.size());
  return true;
}

bool Name::operator==(const Name& other) const {
  return base::EqualIgnoringCase(text(), other.text());
}

}  // namespace net::dns
