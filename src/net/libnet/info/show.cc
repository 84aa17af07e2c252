/*
 * Runs a table's printer while the library lock is held and logs the collected text afterwards.
 * The public functions only choose the printer and the pool, and all of them go through Show.
 */
#include "net/libnet/info/show.h"

#include <optional>

#include "net/libnet/info/printout.h"
#include "platform/log.h"

namespace net {
namespace {

int32_t Show(int32_t (*printer)(Pool&, Printout&), std::optional<int32_t> pool_id = {}) {
  Printout out;
  const int32_t result = Locked([&]() REQUIRES(library_lock) {
    // Having no id means the main pool, so an explicit 0 isn't a way to ask for it and is refused.
    if (pool_id == 0) return kInvalid;
    Pool* const scratch = pool_id ? libnet_pool_get(*pool_id) : &libnet_pool_get_main();
    return scratch != nullptr ? printer(*scratch, out) : kBadId;
  });
  // Logs after the locked part has ended, and whatever the result is, so that messages which a
  // printer put into the text get out too.
  platform::Log("%s", out.text().c_str());
  return result;
}

}  // namespace
}  // namespace net

int32_t kroNetShowIfconfig() { return net::Show(net::libnet_show_ifconfig); }
int32_t kroNetShowRoute() { return net::Show(net::libnet_show_route); }
int32_t kroNetShowNetstat() { return net::Show(net::libnet_show_netstat); }
int32_t kroNetShowPolicy() { return net::Show(net::libnet_show_policy); }

int32_t kroNetShowIfconfigWithMemory(int32_t pool) {
  return net::Show(net::libnet_show_ifconfig, pool);
}

int32_t kroNetShowRouteWithMemory(int32_t pool) { return net::Show(net::libnet_show_route, pool); }

int32_t kroNetShowNetstatWithMemory(int32_t pool) {
  return net::Show(net::libnet_show_netstat, pool);
}

int32_t kroNetShowPolicyWithMemory(int32_t pool) {
  return net::Show(net::libnet_show_policy, pool);
}
