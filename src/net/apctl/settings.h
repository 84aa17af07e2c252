// Where the access point's settings come from, and what the driver makes of them. Only the files of
// this folder use it.
#pragma once

#include <cstdint>

#include "net/apctl/apctl.h"
#include "platform/net/wifi_records.h"

namespace net::apctl {

// Reads and checks: 0, the registry's first error, or the first thing that is wrong.
int32_t _kro_net_apctl_get_setting(KroNetApctlStartConf* conf);
int32_t _kro_net_apctl_get_ap_flag(int32_t* enabled);

int32_t _kro_net_apctl_check_ssid_and_wifi_security(const KroNetApctlStartConf& conf);
// Checks likewise.
int32_t _kro_net_apctl_set_wifi_setting(const KroNetApctlStartConf& conf,
                                        platform::WifiAccessPointSettings* settings);

}  // namespace net::apctl
