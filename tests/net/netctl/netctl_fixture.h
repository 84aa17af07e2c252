// For tests of network control, in the lab's network.
#pragma once

#include "base/text.h"
#include "net/netctl/netctl.h"
#include "net/porting/control_fixture.h"

constexpr Step kRequested = {KRO_NET_CTL_STATE_DISCONNECTED, KRO_NET_CTL_STATE_CONNECTING,
                             KRO_NET_CTL_CAUSE_CONNECT_REQUEST};
constexpr Step kRetried = {KRO_NET_CTL_STATE_DISCONNECTED, KRO_NET_CTL_STATE_CONNECTING,
                           KRO_NET_CTL_CAUSE_RETRY};
constexpr Step kLinkUp = {KRO_NET_CTL_STATE_CONNECTING, KRO_NET_CTL_STATE_IPOBTAINING,
                          KRO_NET_CTL_CAUSE_LINK_UP};
constexpr Step kObtained = {KRO_NET_CTL_STATE_IPOBTAINING, KRO_NET_CTL_STATE_IPOBTAINED,
                            KRO_NET_CTL_CAUSE_IP_OBTAINED};

constexpr Step DisconnectedFrom(KroNetCtlState state) {
  return {state, KRO_NET_CTL_STATE_DISCONNECTED, KRO_NET_CTL_CAUSE_DISCONNECT_REQUEST};
}
constexpr Step FailedIn(KroNetCtlState state, uint32_t error) {
  return {state, KRO_NET_CTL_STATE_DISCONNECTED, KRO_NET_CTL_CAUSE_ERROR, error};
}
constexpr Step LinkLostIn(KroNetCtlState state) {
  return {state, KRO_NET_CTL_STATE_CONNECTING, KRO_NET_CTL_CAUSE_LINK_LOST};
}
constexpr Step ScannedIn(KroNetCtlState state, uint32_t error = 0) {
  return {state, state, KRO_NET_CTL_CAUSE_SCAN_DONE, error};
}

constexpr Step kUnplugged = FailedIn(KRO_NET_CTL_STATE_IPOBTAINED, 0x80412115);
constexpr Step kReplugged = FailedIn(KRO_NET_CTL_STATE_IPOBTAINED, 0x804121a4);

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

  testing::AssertionResult Disconnects(KroNetCtlState state = KRO_NET_CTL_STATE_IPOBTAINED) {
    kroNetCtlDisconnectHul();
    return steps_.Follow({DisconnectedFrom(state)});
  }

  // Returns settings for a Wi-Fi network, with a static address because DHCP takes longer.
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

  // Returns the answer of kroNetCtlGetInfoHul, or its error. The buffer has just the answer's size,
  // so that the sanitizer notices a write past its end.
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
