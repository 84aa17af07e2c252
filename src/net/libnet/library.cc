#include "net/libnet/library.h"

#include "net/libnet/guard.h"
#include "net/libnet/info/control.h"
#include "net/libnet/random.h"
#include "net/libnet/resolver/dns_servers.h"

namespace net {
namespace {

uint32_t libnet_get_secure_seed() {
  uint32_t seed = 0;
  libnet_syscall_control(-1, platform::kGetSeed, &seed);
  return seed;
}

}  // namespace
}  // namespace net

int32_t kroNetInit() try {
  base::Lock hold(net::library_lock);
  if (net::g_libnet_is_ok) return 0;
  net::libnet_random_initialize(net::libnet_get_secure_seed());
  net::___kro_net_ctl_set_dns();
  net::g_libnet_is_ok = true;
  return 0;
} catch (const std::bad_alloc&) {
  return net::kNoMemory;
}

int32_t kroNetTerm() { return 0; }
