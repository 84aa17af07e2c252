// Reads and checks the access point's settings, and translates them for the driver. Only the files
// of this folder use it.
#pragma once

#include <cstdint>

#include "net/apctl/apctl.h"
#include "platform/net/wifi_records.h"

namespace net::apctl {

// Reads the console's settings and checks them. Returns 0, the error of the first setting that
// can't be read, or the error of the first wrong one, whose name it also logs.
int32_t _kro_net_apctl_get_setting(KroNetApctlStartConf* conf);
// Sets `enabled` to 1 if the settings allow the access point and also allow it in standby, and
// otherwise to 0.
int32_t _kro_net_apctl_get_ap_flag(int32_t* enabled);

// Checks settings. Returns 0, or the error of the first wrong one.
int32_t _kro_net_apctl_check_ssid_and_wifi_security(const KroNetApctlStartConf& conf);
// Fills in the driver's record for these settings, but doesn't send it to the driver. Returns 0, or
// the error of the first wrong setting.
int32_t _kro_net_apctl_set_wifi_setting(const KroNetApctlStartConf& conf,
                                        platform::WifiAccessPointSettings* settings);

}  // namespace net::apctl
