// The domains that cookies belong to. Names are compared without regard to case and to a dot at
// their end.
#pragma once

#include <string_view>

namespace http {

// Returns whether `text` is an address such as "10.0.0.1".
bool IsIpv4Address(std::string_view text);

// Returns whether a server may set cookies for `domain`. It may for "example.com" and
// "example.co.uk". It may not for "com" and "co.uk", since servers of many owners share those; nor
// for "ab.de", which looks like "co.uk".
bool HasMinimumDomain(std::string_view domain);

// Returns whether the cookies of `domain` are sent to `host`. ".example.com" stands for
// "example.com" and all names below it. A domain without the dot only stands for itself. The
// cookies of an address are only sent to that address.
bool DomainCovers(std::string_view domain, std::string_view host);

}  // namespace http
