#include "net/dhcp/dhcp_server.h"

#include <utility>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "net/dhcp/server.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/pool.h"

using namespace net::dhcp;

namespace {

// Held during a whole start or stop. The server's thread never takes it.
constinit base::Mutex server_lock;
base::NoDestructor<net::PoolPtr<Server>> server_storage;
net::PoolPtr<Server>& server GUARDED_BY(server_lock) = *server_storage;

}  // namespace

int32_t kroNetDhcpdStart(int32_t interface, KroNetDhcpdCallback callback, void* argument, int32_t,
                         int32_t, const KroNetDhcpdParam* parameters) {
  const bool can_serve = interface == KRO_NET_IF_ETH0 || interface == KRO_NET_IF_WLAN0 ||
                         interface == KRO_NET_IF_WLAN1;
  if (!can_serve || parameters == nullptr) return kInvalidArgument;
  base::Lock alone(server_lock);
  if (server != nullptr) return kAlreadyRunning;
  auto created =
      net::MakeInPool<Server>(net::libnet_pool_get_main(), *parameters, callback, argument);
  if (created == nullptr || !created->dhcpd_initialize(interface)) return kServerNotStarted;
  server = std::move(created);
  return 0;
}

int32_t kroNetDhcpdStop(int32_t interface) {
  base::Lock alone(server_lock);
  if (server == nullptr) return kNotRunning;
  if (server->interface() != interface) return kOtherInterface;
  server.reset();
  return 0;
}
