// Which addresses of a host the program would try first.
#pragma once

#include <gtest/gtest.h>

#include <set>

#include "net/libnet/pool.h"
#include "net/libnet/resolver/resolver.h"

// Looks the host up many times, because the order of equally good addresses is random. Returns all
// addresses that came first.
inline std::set<KroNetInAddr> FirstAddresses(const char* host) {
  const int32_t pool = kroNetPoolCreate("first", 4096, 0);
  const int32_t resolver = kroNetResolverCreate("first", pool, 0);
  std::set<KroNetInAddr> found;
  for (int i = 0; i < 50; ++i) {
    net::HostAddresses addresses;
    EXPECT_EQ(net::FindAddresses(resolver, host, &addresses, 0, 0, 0), 0);
    found.insert(addresses.current());
  }
  kroNetResolverDestroy(resolver);
  kroNetPoolDestroy(pool);
  return found;
}
