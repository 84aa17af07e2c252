#include "net/dhcp/dhcp_client.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <utility>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "base/text.h"
#include "net/dhcp/dispatcher.h"
#include "net/dhcp/unit.h"
#include "net/libnet/guard.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/pool.h"
#include "platform/net/packet_socket.h"

namespace net::dhcp {
namespace {

constexpr char kName[] = "KroNetDhcp";
constexpr size_t kLongestHostName = 254;
constexpr size_t kLongestVendorClass = 14;

KroNetSync& dhcp_lock() { return *kroNetSyncGet(0); }

// The units and what they share. The destructor waits for the thread, and the thread needs the
// client's lock to end. A context is therefore destroyed without holding the lock.
class Context {
 public:
  ~Context() { dispatcher_.Stop(); }

  int32_t dhcp_initialize() {
    sockets_.dhcp = Socket(AskPlatform([] { return platform::OpenDhcpClientSocket(kName); }));
    if (!sockets_.dhcp) return sockets_.dhcp.get();
    sockets_.arp = Socket(AskPlatform([] { return platform::OpenArpSocket(kName); }));
    if (!sockets_.arp) return sockets_.arp.get();
    return dispatcher_.Start(kName, {sockets_.dhcp.get(), sockets_.arp.get()});
  }

  int32_t dhclient_start(int32_t interface, const KroNetDhcpParam& parameters, Listener listener) {
    InterfaceInfo info;
    const int32_t result = dhcp_get_ifinfo(interface, info);
    if (result < 0) return result;
    PoolPtr<Unit>& unit = units_[interface];
    unit = MakeInPool<Unit>(libnet_pool_get_main(), info, parameters, listener, sockets_,
                            dispatcher_.timers());
    if (unit == nullptr) return kNoMemory;
    unit->dhcp_init();
    return 0;
  }

  Unit* Find(int32_t interface) const {
    return IsNameIndex(interface) ? units_[interface].get() : nullptr;
  }

  void Remove(int32_t interface) { units_[interface].reset(); }
  int32_t count() const {
    return static_cast<int32_t>(
        std::ranges::count_if(units_, [](const auto& unit) { return unit != nullptr; }));
  }

 private:
  void Receive(int32_t socket) {
    int32_t kernel_index;
    const int32_t size = platform::ReceivePacket(socket, buffer_, &kernel_index);
    if (size < 0) return;
    const auto packet = std::span(buffer_).first(size);
    for (const PoolPtr<Unit>& unit : units_) {
      if (unit == nullptr || unit->kernel_index() != kernel_index) continue;
      if (socket == sockets_.arp.get()) {
        if (const auto sender = ReadArpSender(packet)) unit->arp_recv(*sender);
      } else if (const auto message = ReadMessage(packet)) {
        unit->dhcp_recv(*message);
      }
    }
  }

  ClientSockets sockets_;
  Dispatcher dispatcher_{dhcp_lock(), [this](int32_t socket) { Receive(socket); }};
  std::array<PoolPtr<Unit>, KRO_NET_IF_COUNT> units_;  // by name index
  ReceiveBuffer buffer_;
};

// Held during a whole start or stop, and taken before the client's lock. The last stop releases the
// client's lock while it waits for the thread. No start may come in between, so that two clients
// never run at the same time.
constinit base::Mutex start_stop_lock;

// Exists from the first start to the last stop.
base::NoDestructor<PoolPtr<Context>> context_storage;
PoolPtr<Context>& context GUARDED_BY(dhcp_lock()) = *context_storage;

int32_t Check(int32_t interface, const KroNetDhcpParam& parameters) REQUIRES(dhcp_lock()) {
  constexpr uint32_t kBothModes = KRO_NET_DHCP_FLAG_AUTOIP_ONLY | KRO_NET_DHCP_FLAG_AUTOIP_TOO;
  if (!IsNameIndex(interface) || (parameters.flags & kBothModes) == kBothModes) {
    return kInvalidArgument;
  }
  if (context != nullptr && context->Find(interface) != nullptr) return kAlreadyRunning;
  if (base::FieldText(parameters.hostName).size() > kLongestHostName) return kHostNameTooLong;
  if (base::FieldText(parameters.vendorClass).size() > kLongestVendorClass) {
    return kVendorClassTooLong;
  }
  return 0;
}

int32_t CreateContext() REQUIRES(dhcp_lock()) {
  PoolPtr<Context> created = MakeInPool<Context>(libnet_pool_get_main());
  if (created == nullptr) return kNoMemory;
  const int32_t result = created->dhcp_initialize();
  if (result >= 0) context = std::move(created);
  return result;
}

// Returns why a call about a running unit is refused, or 0.
int32_t CheckRunning(int32_t interface, bool has_arguments = true) REQUIRES(dhcp_lock()) {
  if (context == nullptr) return kNotRunning;
  if (interface == KRO_NET_IF_ALL || !has_arguments) return kInvalidArgument;
  return context->Find(interface) == nullptr ? kOtherInterface : 0;
}

// A callback's thread holds the lock already. The compiler's lock analysis can't know that.
template <typename Info>
int32_t GetInfo(int32_t interface, Info* info,
                Info (Unit::*get)() const) NO_THREAD_SAFETY_ANALYSIS {
  std::optional<base::Lock<KroNetSync>> hold;
  if (!Listener::InCallback()) hold.emplace(dhcp_lock());
  const int32_t refusal = CheckRunning(interface, info != nullptr);
  if (refusal == 0) *info = (context->Find(interface)->*get)();
  return refusal;
}

}  // namespace
}  // namespace net::dhcp

using namespace net::dhcp;

int32_t kroNetDhcpStart(int32_t interface, KroNetDhcpCallback callback, void* argument, int32_t,
                        int32_t, const KroNetDhcpParam* parameters) {
  if (parameters == nullptr) return kInvalidArgument;
  base::Lock alone(start_stop_lock);
  net::PoolPtr<Context> unused;  // destroyed after the client's lock is released
  base::Lock hold(dhcp_lock());
  int32_t result = Check(interface, *parameters);
  if (result >= 0) result = InterfaceSetup(interface, *parameters).Clear();
  if (result >= 0 && context == nullptr) result = CreateContext();
  if (result < 0) return result;
  result = context->dhclient_start(interface, *parameters, {callback, argument});
  if (context->count() == 0) unused = std::move(context);
  return result;
}

int32_t kroNetDhcpStop(int32_t interface) {
  base::Lock alone(start_stop_lock);
  net::PoolPtr<Context> finished;  // destroyed after the client's lock is released
  base::Lock hold(dhcp_lock());
  if (const int32_t refusal = CheckRunning(interface)) return refusal;
  context->Find(interface)->dhclient_stop();
  context->Remove(interface);
  const int32_t units_left = context->count();
  if (units_left == 0) finished = std::move(context);
  return units_left;
}

void net::dhcp::ConfirmLease(int32_t interface) {
  base::Lock hold(dhcp_lock());
  if (CheckRunning(interface) == 0) context->Find(interface)->ConfirmLease();
}

int32_t kroNetDhcpGetInfo(int32_t interface, KroNetDhcpInfo* info) {
  return GetInfo(interface, info, &Unit::info);
}

int32_t kroNetDhcpGetAutoipInfo(int32_t interface, KroNetDhcpAutoipInfo* info) {
  return GetInfo(interface, info, &Unit::autoip_info);
}
