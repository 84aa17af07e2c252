// A device whose users can sign in to lab::OnlineService, for tests in which network control runs.
// Its address is static, so no lease runs out when a test lets time pass. A test that uses it links
// running_manager, lab_online_service and network_lab.
#pragma once

#include "lab/online_service.h"
#include "support/running_manager.h"

class OnlineDevice : public TestDevice {
 public:
  explicit OnlineDevice(SettingChanges changes = {}) : TestDevice(lab::OnlineDeviceConf()) {
    changes.merge(StaticEthernet("10.7.0.50"));
    changes.merge(SettingChanges{{"EthernetDefaultRoute", "10.7.0.1"},
                                 {"EthernetDnsMode", "1"},
                                 {"EthernetPrimaryDns", "10.7.0.1"},
                                 {"AccessPointEnabled", "0"}});
    changes_ = changes;
    SignIn({Anna()});
  }

  // Replaces the users who are signed in; at first that is Anna alone. Call it before any service
  // starts.
  void SignIn(const std::vector<lab::Account>& accounts) const {
    MakeSignedInDevice(*this, accounts, changes_);
  }

 private:
  SettingChanges changes_;
};
