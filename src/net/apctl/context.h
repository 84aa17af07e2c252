// The state machine of access-point control. Only the files of this folder use it.
//
//   stopped --request, retry--> starting --radio on--> LAN setting --address, server--> started
//
// After a failure, and after a request to stop or restart, everything is undone, and the machine is
// in the state "stopped" again.
#pragma once

#include <atomic>
#include <cstdint>

#include "net/apctl/apctl.h"
#include "net/apctl/subnet.h"
#include "net/porting/state_machine.h"
#include "platform/net/wifi_records.h"

namespace net::apctl {

class KroNetApctlContext final : public StateMachine {
 public:
  KroNetApctlContext() : StateMachine({kInterface}) {}

  // Asks for a start with these settings. `checked` is the result of reading and checking them.
  // Returns KRO_NET_APCTL_ERROR_BUSY if the machine can't begin a run now, and otherwise `checked`.
  // Any thread may call it.
  int32_t _kro_net_apctl_start_req(const KroNetApctlStartConf& conf, int32_t checked,
                                   bool retry_mode) EXCLUDES(lock);
  // Reads all the information of kroNetApctlGetInfoHul, not only that about Wi-Fi. Any thread may
  // call it.
  int32_t _kro_net_apctl_get_info_80211(KroNetApctlInfo* info) const EXCLUDES(lock);

 private:
  Transition RunState(int32_t state) override;
  int32_t ReadEnabled(int32_t* enabled) override;
  int32_t TakeLinkFailure() override;

  // The state "stopped": waits until a start is requested, or the next retry is due.
  Transition _kro_net_apctl_stopped();
  // The state "starting": turns the radio on.
  Transition _kro_net_apctl_apstarting();
  // The state "LAN setting": sets the address and starts the DHCP server.
  Transition _kro_net_apctl_lansetting();
  // The state "started": waits until the access point fails or has to stop.
  Transition _kro_net_apctl_started();

  // Brings the interface up and lets the driver start the access point, which has no address yet.
  int32_t _kro_net_apctl_start() EXCLUDES(lock);
  int32_t _kro_net_apctl_start_dhcps(KroNetInAddr address);
  // Undoes everything that the run has set up, and returns the transition to "stopped".
  Transition TearDown(KroNetApctlCause cause, int32_t error = 0) EXCLUDES(lock);
  KroNetApctlStartConf conf() const EXCLUDES(lock);

  KroNetApctlStartConf conf_ GUARDED_BY(lock) = {};
  platform::WifiDescription description_ GUARDED_BY(lock) = {};
  std::atomic<KroNetInAddr> address_ = 0;  // 0 while the access point has none
  bool server_is_running_ = false;         // the DHCP server; only the state thread uses this
};

}  // namespace net::apctl
