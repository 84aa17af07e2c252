// For tests of network control, in the lab's network.
#pragma once

#include "base/text.h"
#include "net/netctl/netctl.h"
#include "net/porting/control_fixture.h"

constexpr Step kRequested = {0, 1, 2};
constexpr Step kRetried = {0, 1, 7};
constexpr Step kLinkUp = {1, 2, 3};
constexpr Step kObtained = {2, 3, 4};

class NetCtlTest : public ControlTest {
 protected:
  ~NetCtlTest() override { kroNetCtlTermHul(); }

  void Init(const SettingChanges& changes = {}, const KroNetCtlApctlHooks* hooks = nullptr) {
    LoadSettings(changes);
    ASSERT_EQ(kroNetCtlInitHul(0x8000, 20, 0x8000, 20, hooks), 0);
    int32_t id;
    ASSERT_EQ(kroNetCtlRegisterCallbackHul(StepRecorder::Record, &steps_, &id), 0);
  }

  testing::AssertionResult Connects(int32_t result_of_request) {
    if (result_of_request == 0) return steps_.Follow({kRequested, kLinkUp, kObtained});
    return testing::AssertionFailure() << "refused: " << std::hex << result_of_request;
  }

  testing::AssertionResult Disconnects(int32_t from_state = 3) {
    kroNetCtlDisconnectHul();
    return steps_.Follow({{from_state, 0, 1}});
  }

  // With a static address, which saves the time of DHCP.
  static KroNetCtlConnectConf WifiConf(const char* ssid, int32_t security, const std::string& key) {
    KroNetCtlConnectConf conf = {};
    conf.device = KRO_NET_CTL_DEVICE_WIFI;
    base::CopyTerminated(conf.ssid, ssid);
    conf.security = security;
    base::CopyTerminated(conf.key, key);
    conf.ip_method = KRO_NET_CTL_IP_STATIC;
    base::CopyTerminated(conf.address, "10.8.0.7");
    base::CopyTerminated(conf.netmask, "255.255.255.0");
    return conf;
  }

  // The answer, or the error. The buffer has just the answer's size, for the sanitizer.
  template <typename T = int32_t>
  static int64_t Number(int32_t code) {
    const auto value = std::make_unique<T>();
    const int32_t result = kroNetCtlGetInfoHul(code, value.get());
    return result == 0 ? int64_t{*value} : int64_t{Code(result)};
  }
  static std::string Text(int32_t code, size_t size = 16) {
    std::vector<char> text(size, 'x');
    const int32_t result = kroNetCtlGetInfoHul(code, text.data());
    return result == 0 ? text.data() : (std::ostringstream() << std::hex << result).str();
  }

  StepRecorder steps_;
};
