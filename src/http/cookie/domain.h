// The domains that cookies belong to. Case plays no part, and neither does one dot at the end.
#pragma once

#include <string_view>

namespace http {

// Whether `text` is four decimal numbers with dots.
bool IsIpv4Address(std::string_view text);

// Whether `domain` is narrow enough for a server to name it: "example.com" and "example.co.uk" are,
// "com" and "co.uk" are not.
bool HasMinimumDomain(std::string_view domain);

// Whether the cookies of `domain` go to `host`. A domain that begins with a dot takes in all names
// below it; any other, and any host that is an address, must be the same.
bool DomainCovers(std::string_view domain, std::string_view host);

}  // namespace http
