#include "net/libnet/library.h"

#include "net/libnet/guard.h"
#include "net/libnet/random.h"
#include "net/libnet/resolver/dns_servers.h"
#include "platform/network_control.h"

namespace net {
namespace {

uint32_t libnet_get_secure_seed() {
  uint32_t seed = 0;
  platform::NetworkControl(-1, platform::kGetSeed,
                           {reinterpret_cast<uint8_t*>(&seed), sizeof seed});
  return seed;
}

}  // namespace
}  // namespace net

int32_t kroNetInit() {
  base::Lock hold(net::library_lock);
  if (net::g_libnet_is_ok) return 0;
  net::libnet_random_initialize(net::libnet_get_secure_seed());
  net::g_libnet_is_ok = true;
  net::ReadResolvConf();
  return 0;
}

int32_t kroNetTerm() { return 0; }
