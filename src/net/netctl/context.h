// Network control from the inside: the state machine with all that it knows, and the steps that its
// states are made of. Only the files of this folder use it. Steps run on the state thread.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>

#include "common_lib/frame/instance.h"
#include "net/libnet/net_error.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/netctl/element_block.h"
#include "net/netctl/netctl.h"
#include "net/netctl/scanner.h"
#include "net/porting/state_machine.h"

namespace net::ctl {

constexpr int32_t kNoInterface = -1;
constexpr int32_t kNoProcess = -1;

struct IpInfo {
  int32_t mtu = 0;
  KroNetInAddr address = 0;
  KroNetInAddr netmask = 0;
  KroNetInAddr default_route = 0;
  KroNetDnsInfo dns = {};
};

// What callers may ask about.
struct Connection {
  KroNetCtlConnectConf conf = {};
  int32_t interface = kNoInterface;  // which the connection keeps up
  bool link_up = false;
  KroNetEtherAddr ether_addr = {};
  platform::WifiDescription access_point = {};
  std::optional<IpInfo> ip;  // stays while a lost link is made again
};

class KroNetCtlContext final : public StateMachine {
 public:
  KroNetCtlContext() : StateMachine({KRO_NET_IF_ETH0, KRO_NET_IF_WLAN0}) {}

  // For any thread. `checked` is the result of reading and checking the settings; it comes back
  // unless the machine is busy.
  int32_t RequestConnect(const KroNetCtlConnectConf& conf, int32_t checked, bool retry_mode)
      EXCLUDES(lock);

  // Copies, for any thread.
  Connection connection() const EXCLUDES(lock);
  // None while there is nothing to tell.
  std::optional<Connection> information() const EXCLUDES(lock);
  std::array<ElementBlock, 2> join_elements() const EXCLUDES(lock);

  template <typename Work>
  void Update(Work change) EXCLUDES(lock) {
    base::Lock hold(lock);
    change(connection_);
  }

  Scanner scanner;
  KroNetCtlApctlHooks hooks = {};  // set before the thread starts
  // The access point has given up its address, and waits to be restarted.
  std::atomic<bool> conflict = false;

  // The state thread's alone.
  int32_t lost_link_error = 0;     // not 0 while a lost link is being made again
  bool method_is_running = false;  // the settings' way to an address

 private:
  Transition RunState(int32_t state) override;
  int32_t ReadEnabled(int32_t* enabled) override;
  int32_t TakeLinkFailure() override;
  void ServeScanRequest() override;
  void Report(int32_t old_state, const Transition& step) override;

  Connection connection_ GUARDED_BY(lock);
  std::array<ElementBlock, 2> join_elements_ GUARDED_BY(lock);
};

struct NetCtl {
  void Terminate();

  KroNetCtlContext inetInfo;
  KroNetCtlContext inet6Info;  // nothing asks it to connect
  std::atomic<int32_t> freezing_process = kNoProcess;
};
using TheNetCtl = frame::Instance<NetCtl, frame::Refusals{KRO_NET_CTL_ERROR_NOT_INITIALIZED,
                                                          KRO_NET_CTL_ERROR_INITIALIZED,
                                                          KRO_NET_CTL_ERROR_NULL, kNoMemory}>;

// context.cc

// Waits until an address is obtained or the time is over (0), or something is in the way: the
// error, which is KRO_NET_CTL_ERROR_INTERRUPTED for a disconnect request.
int32_t _kro_net_ctl_wait_event(KroNetCtlContext& context,
                                platform::Deadline deadline = platform::kNever);

// states.cc

Transition _kro_net_ctl_disconnected(KroNetCtlContext& context);
Transition _kro_net_ctl_connecting(KroNetCtlContext& context);
Transition _kro_net_ctl_ipobtaining(KroNetCtlContext& context);
Transition _kro_net_ctl_ipobtained(KroNetCtlContext& context);

// link.cc

// Brings the interface up unless the connection has one, and returns when its link is there.
int32_t _kro_net_ctl_connect(KroNetCtlContext& context);
// Leaves the access point. The interface stays up.
void _kro_net_ctl_disconnect(KroNetCtlContext& context);
// What the events of the connection's interface mean: an error, or 0 if there were none.
int32_t TakeLinkEvents(KroNetCtlContext& context);
inline bool IsCableEvent(int32_t error) {
  return error == KRO_NET_CTL_ERROR_ETHERNET_UNPLUGGED ||
         error == KRO_NET_CTL_ERROR_ETHERNET_REPLUGGED;
}

// wifi.cc

int32_t _kro_net_ctl_scan(KroNetCtlContext& context, bool for_all);
// Puts the SSID and the key of an AOSS entry that is in range into the settings.
int32_t ChooseAossAccessPoint(KroNetCtlContext& context);
int32_t JoinAccessPoint(KroNetCtlContext& context);

// ip.cc

// By the settings' method; returns with the address in place. After a failure nothing runs.
int32_t ObtainAddress(KroNetCtlContext& context);
IpInfo _kro_net_ctl_get_ip_info(const Connection& connection);
// Ends the method, and removes address, routes and DNS servers.
void _kro_net_ctl_stop_all_submodules(KroNetCtlContext& context);

}  // namespace net::ctl
