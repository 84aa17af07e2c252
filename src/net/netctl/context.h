// The state machine of network control, with everything that it knows, and the steps of its states.
// Only the files of this folder use it.
//
// context.cc has the machine, and states.cc its four states. link.cc brings up the link, wifi.cc
// joins the access point for it, and ip.cc obtains the address. The functions of this header run on
// the state thread unless they say otherwise.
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

// The information that callers can ask for (kroNetCtlGetInfoHul).
struct Connection {
  KroNetCtlConnectConf conf = {};
  int32_t interface = kNoInterface;  // the interface that the connection has brought up
  bool link_up = false;
  KroNetEtherAddr ether_addr = {};
  platform::WifiDescription access_point = {};
  std::optional<IpInfo> ip;  // kept while a lost Wi-Fi link is being restored
};

class KroNetCtlContext final : public StateMachine {
 public:
  KroNetCtlContext() : StateMachine({KRO_NET_IF_ETH0, KRO_NET_IF_WLAN0}) {}

  // Asks for a connection with these settings. `checked` is the result of reading and checking
  // them. Returns KRO_NET_CTL_ERROR_BUSY if the machine can't begin one now, and otherwise
  // `checked`. Any thread may call it.
  int32_t RequestConnect(const KroNetCtlConnectConf& conf, int32_t checked, bool retry_mode)
      EXCLUDES(lock);

  // Returns a copy of what is known about the connection. Any thread may call it.
  Connection connection() const EXCLUDES(lock);
  // Returns a copy of what is known about the connection, for the public calls. Returns nothing if
  // has_information() is false. Any thread may call it.
  std::optional<Connection> information() const EXCLUDES(lock);
  // Returns the information elements that the settings had for the join.
  std::array<ElementBlock, 2> join_elements() const EXCLUDES(lock);

  // Changes what is known about the connection, under the lock.
  template <typename Work>
  void Update(Work change) EXCLUDES(lock) {
    base::Lock hold(lock);
    change(connection_);
  }

  Scanner scanner;
  KroNetCtlApctlHooks hooks = {};  // set before the thread starts
  // True while the console's own access point has given up its address for the connection, and
  // waits to be restarted.
  std::atomic<bool> conflict = false;

  int32_t lost_link_error = 0;     // how the link was lost, while it is being restored, or 0
  bool method_is_running = false;  // whether DHCP, PPPoE or a static address is in place
  // How many of the networks that AOSS finds are passed over, because they couldn't be joined. When
  // one has been joined, the next connection begins with the first one again.
  int aoss_networks_to_skip = 0;

 private:
  Transition RunState(int32_t state) override;
  int32_t ReadEnabled(int32_t* enabled) override;
  int32_t TakeLinkFailure() override;
  void ServeScanRequest() override;
  void Report(int32_t old_state, const Transition& step) override;
  // Returns true if the error hasn't been logged yet. In retry mode the same error may come every
  // second, and would fill the log.
  bool IsNews(int32_t error);

  std::array<int32_t, 16> logged_errors_ = {};  // free places are 0
  Connection connection_ GUARDED_BY(lock);
  std::array<ElementBlock, 2> join_elements_ GUARDED_BY(lock);
};

// The service behind the public calls.
struct NetCtl {
  void Terminate();

  KroNetCtlContext inetInfo;
  KroNetCtlContext inet6Info;  // the machine for IPv6, which nothing asks to connect
  std::atomic<int32_t> freezing_process = kNoProcess;
};
using TheNetCtl = frame::Instance<NetCtl, frame::Refusals{KRO_NET_CTL_ERROR_NOT_INITIALIZED,
                                                          KRO_NET_CTL_ERROR_INITIALIZED,
                                                          KRO_NET_CTL_ERROR_NULL, kNoMemory}>;

// Waits until an address is obtained or the deadline has passed, and returns 0. If something else
// comes first, it returns that as an error: KRO_NET_CTL_ERROR_INTERRUPTED for a disconnect request.
int32_t _kro_net_ctl_wait_event(KroNetCtlContext& context,
                                platform::Deadline deadline = platform::kNever);

// The state "disconnected": waits until a connection is asked for, or the next retry is due.
Transition _kro_net_ctl_disconnected(KroNetCtlContext& context);
// The state "connecting": returns when the link is there.
Transition _kro_net_ctl_connecting(KroNetCtlContext& context);
// The state "obtaining": returns when the interface has its address.
Transition _kro_net_ctl_ipobtaining(KroNetCtlContext& context);
// The state "obtained": waits until the connection ends, or gets other settings from its server.
Transition _kro_net_ctl_ipobtained(KroNetCtlContext& context);

// Brings the interface up, unless the connection has done so already, and waits for its link: until
// a cable is plugged in, or until an access point is joined.
int32_t _kro_net_ctl_connect(KroNetCtlContext& context);
// Records that the link is lost, and leaves the access point if there is one. The interface stays
// up and keeps its address.
void LeaveLink(KroNetCtlContext& context);
// Takes the link events of the connection's interface. Returns the error that they mean, or 0 if
// there were none.
int32_t TakeLinkEvents(KroNetCtlContext& context);
// Returns true for the errors with which TakeLinkEvents reports that the cable was pulled, or
// pulled and plugged in again.
inline bool IsCableEvent(int32_t error) {
  return error == KRO_NET_CTL_ERROR_ETHERNET_UNPLUGGED ||
         error == KRO_NET_CTL_ERROR_ETHERNET_REPLUGGED;
}

// Scans for Wi-Fi networks: for all, or for those that kroNetCtlScanHul has asked for.
int32_t _kro_net_ctl_scan(KroNetCtlContext& context, bool for_all);
// Looks for a network that one of the four AOSS entries names, and copies that entry's SSID and key
// into the connection's settings.
int32_t ChooseAossAccessPoint(KroNetCtlContext& context);
// Joins the access point that the settings name. If it isn't in range, it is looked for up to four
// times.
int32_t JoinAccessPoint(KroNetCtlContext& context);

// Obtains an address in the way that the settings name (static, DHCP or PPPoE), and returns when
// the interface has it. There is no time limit: DHCP and PPPoE keep trying. After a failure neither
// of them is running any more.
int32_t ObtainAddress(KroNetCtlContext& context);
// Begins to check whether the address is still valid, after a lost link has been restored. If it
// isn't, the connection fails a moment later.
void ConfirmAddress(const Connection& connection);
// Reads the address, the default route and the DNS servers that are in force now.
IpInfo _kro_net_ctl_get_ip_info(const Connection& connection);
// Ends DHCP or PPPoE, and removes the interface's addresses, the default route and the DNS servers.
void _kro_net_ctl_stop_all_submodules(KroNetCtlContext& context);

}  // namespace net::ctl
