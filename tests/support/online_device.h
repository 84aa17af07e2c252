// The sample device as it goes with lab::OnlineService, for tests in which network control runs.
// Link lab_online_service, lab_account_files, lab_ca_list and settings_writer.
#pragma once

#include "lab/account_files.h"
#include "lab/ca_list.h"
#include "lab/online_service.h"
#include "platform/deployment.h"
#include "support/sample_settings.h"

// Its address is static, so that no lease runs out when time is moved. Nobody is signed in yet.
class OnlineDevice : public TestDevice {
 public:
  explicit OnlineDevice(SettingChanges changes = {}) : TestDevice(lab::OnlineDeviceConf()) {
    changes.merge(StaticEthernet("10.7.0.50"));
    changes.merge(SettingChanges{{"EthernetDefaultRoute", "10.7.0.1"},
                                 {"EthernetDnsMode", "1"},
                                 {"EthernetPrimaryDns", "10.7.0.1"},
                                 {"AccessPointEnabled", "0"},
                                 {"UpdateCheck", "0"}});
    MakeSampleDevice(*this, changes);
    lab::InstallCaList(folder());
  }

  void SignInAnna() const {
    SignIn("10000001", {0x1122334455660001, "Anna", "m-anna", lab::kAnnasRefreshToken});
  }
  void SignInBen() const {
    SignIn("10000002", {0x1122334455660002, "Ben", "m-ben", lab::kBensRefreshToken});
  }

 private:
  void SignIn(const char* user, const lab::Account& account) const {
    uint8_t key[16];
    ASSERT_TRUE(platform::DeployedKey("account_file_key", key));
    lab::WriteAccountFiles(user_partition() / "home" / user, account, key);
  }
};
