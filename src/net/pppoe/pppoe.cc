#include "net/pppoe/pppoe.h"

#include <memory>
#include <new>
#include <utility>

#include "base/mutex.h"
#include "net/libnet/guard.h"
#include "net/libnet/interface_name.h"
#include "net/pppoe/pppoe_client.h"
#include "net/pppoe/pppoe_error.h"

namespace {

// Held during a whole start or stop. The client's thread never takes it.
base::Mutex client_lock;
// A plain pointer, because nothing may be destroyed when the process ends: the client's thread may
// still be running.
net::PppoeClient* client GUARDED_BY(client_lock) = nullptr;

}  // namespace

int32_t kroNetPppoeStart(int32_t ether_interface, int32_t pppoe_interface,
                         KroNetPppoeCallback callback, void* argument, int32_t, int32_t,
                         const KroNetPppoeParam* parameter) {
  base::Lock hold(client_lock);
  if (client != nullptr) return net::kPppoeAlreadyStarted;
  if (parameter == nullptr) return net::kInvalid;
  if (!net::g_libnet_is_ok) return net::kPppoeNoSocket;
  if (pppoe_interface != KRO_NET_IF_PPPOE0) return net::kPppoeNoInterface;
  if (kroNetGetNameToIndex(ether_interface) < 0) return net::kPppoeNoCarrier;

  std::unique_ptr<net::PppoeClient> started(
      new (std::nothrow) net::PppoeClient(ether_interface, *parameter, callback, argument));
  if (started == nullptr) return net::kNoMemory;
  const int32_t result = started->Start();
  if (result == 0) client = started.release();
  return result;
}

int32_t kroNetPppoeStop(int32_t) {
  base::Lock hold(client_lock);
  if (client == nullptr) return net::kPppoeNotStarted;
  const std::unique_ptr<net::PppoeClient> stopped(std::exchange(client, nullptr));
  stopped->Stop();
  return 0;
}
