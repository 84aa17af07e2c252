// Access-point control from the inside: its state machine. Only the files of this folder use it.
//
//   stopped --request, retry--> starting --radio on--> LAN setting --address, server--> started
//
// Every failure, and a request to stop or restart, takes all down and ends in stopped.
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

  // For any thread. `checked` is the result of reading and checking the settings; it comes back
  // unless the machine is busy.
  int32_t _kro_net_apctl_start_req(const KroNetApctlStartConf& conf, int32_t checked,
                                   bool retry_mode) EXCLUDES(lock);
  int32_t _kro_net_apctl_get_info_80211(KroNetApctlInfo* info) const EXCLUDES(lock);

 private:
  Transition RunState(int32_t state) override;
  int32_t ReadEnabled(int32_t* enabled) override;
  int32_t TakeLinkFailure() override;

  Transition _kro_net_apctl_stopped();
  Transition _kro_net_apctl_apstarting();
  Transition _kro_net_apctl_lansetting();
  Transition _kro_net_apctl_started();

  void RenewSettings() EXCLUDES(lock);
  int32_t _kro_net_apctl_start() EXCLUDES(lock);
  int32_t _kro_net_apctl_start_dhcps(KroNetInAddr address);
  Transition TearDown(KroNetApctlCause cause, int32_t error = 0) EXCLUDES(lock);
  KroNetApctlStartConf conf() const EXCLUDES(lock);

  KroNetApctlStartConf conf_ GUARDED_BY(lock) = {};
  platform::WifiDescription description_ GUARDED_BY(lock) = {};
  std::atomic<KroNetInAddr> address_ = 0;  // 0 while none is set
  bool server_is_running_ = false;         // the state thread's alone
};

}  // namespace net::apctl
