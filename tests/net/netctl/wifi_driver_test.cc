// Tests scans, and the requests of network control to the Wi-Fi driver. The test is between the
// two: it sees every request, and can answer in the driver's place.

#include "platform/net/wifi_driver.h"

#include <functional>
#include <future>

#include "base/byte_reader.h"
#include "net/netctl/netctl_fixture.h"
#include "net/netctl/netctl_scan.h"
#include "platform/net/device_control.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAre;

// The requests for scans and joins. The first word of each is its length.
Inbox<std::string> requests;
// If it is set, it answers such a request in the driver's place.
std::function<int32_t(std::span<uint8_t> buffer)> stand_in;

}  // namespace

// Replaces the platform's function of this name.
int32_t platform::ControlDevice(const char* name, uint32_t code, std::span<uint8_t> buffer) {
  if (code == kWifiScan || code == kWifiJoin) {
    requests.Put({buffer.begin(), buffer.begin() + base::ByteReader(buffer).Little<uint32_t>()});
    if (stand_in) return stand_in(buffer);
  }
  InterfaceRecord interface;
  const int32_t result = GetInterface(name, &interface);
  return result != 0 ? result : ControlWifi(interface, code, buffer);
}

namespace {

std::string Word(uint32_t value) { return {reinterpret_cast<char*>(&value), sizeof value}; }

std::string Name(std::string text) {
  const std::string size = Word(text.size());
  text.resize(32);
  return size + text;
}

constexpr KroNetEtherAddr Bssid(uint8_t last) { return {2, 0, 0x5e, 0, 0, last}; }

class WifiDriverTest : public NetCtlTest {
 protected:
  WifiDriverTest() { Init(); }

  // Returns the driver's request.
  std::string Scan(std::vector<const char*> ssids, const KroNetCtlScanParam* parameters = nullptr,
                   const Step& end = ScannedIn(KRO_NET_CTL_STATE_DISCONNECTED)) {
    EXPECT_EQ(kroNetCtlScanHul(ssids.data(), ssids.size(), parameters), 0);
    EXPECT_TRUE(steps_.Follow({end}));
    return requests.Rest().back();
  }

  static std::vector<KroNetEtherAddr> Found(auto getter, uint32_t capacity = 10) {
    std::vector<KroNetEtherAddr> bssids(capacity);
    const int32_t count = getter(bssids.data(), capacity);
    EXPECT_GE(count, 0);
    bssids.resize(std::max(count, 0));
    return bssids;
  }

  KroNetCtlScanInfo info_ = {};
};

TEST_F(WifiDriverTest, EachKindOfScanKeepsItsResults) {
  EXPECT_THAT(Found(kroNetCtlGetScanInfoBssidHul), ElementsAre());
  Scan({});
  Scan({"Upstairs"});
  Scan({"Cafe", "Nowhere", "Home"});
  EXPECT_FALSE(IsUp("wlan0"));

  EXPECT_THAT(Found(kroNetCtlGetScanInfoBssidHul), ElementsAre(Bssid(1), Bssid(2), Bssid(3)));
  EXPECT_THAT(Found(kroNetCtlGetScanInfoBssidHul, 2), ElementsAre(Bssid(1), Bssid(2)));
  EXPECT_THAT(Found(kroNetCtlGetScanInfoBssidForSsidListScanHul), ElementsAre(Bssid(1), Bssid(3)));
  ASSERT_EQ(kroNetCtlGetScanInfoForSsidScanHul(&info_, nullptr, nullptr), 0);
  EXPECT_EQ(std::string(info_.ssid, info_.ssid_length), "Upstairs");
  EXPECT_EQ(std::tuple(info_.bssid, info_.security, info_.signal, info_.channel),
            std::tuple(Bssid(2), 3, -63, 6u));
  const uint64_t second_scan = info_.scan_time;

  const KroNetEtherAddr upstairs = Bssid(2);
  EXPECT_EQ(kroNetCtlGetScanInfoByBssidHul(&upstairs, &info_, nullptr, nullptr), 0);
  EXPECT_LT(info_.scan_time, second_scan);
  EXPECT_EQ(Code(kroNetCtlGetScanInfoForSsidListScanHul(&upstairs, &info_, nullptr, nullptr)),
            0x8041219d);
  Scan({"Nowhere"});
  EXPECT_EQ(Code(kroNetCtlGetScanInfoForSsidScanHul(&info_, nullptr, nullptr)), 0x8041219f);
}

TEST_F(WifiDriverTest, AScanLeavesTheConnectionAlone) {
  const KroNetCtlConnectConf conf = WifiConf("Cafe", 0, "");
  ASSERT_TRUE(Connects(kroNetCtlConnectConfHul(&conf)));
  Scan({}, nullptr, ScannedIn(KRO_NET_CTL_STATE_IPOBTAINED));
  EXPECT_THAT(lab::Run("ip route"), testing::HasSubstr("10.8.0.0/24 dev wlan0"));
  EXPECT_TRUE(Disconnects());
}

TEST_F(WifiDriverTest, RefusesWrongScans) {
  const char* const ssids[11] = {"Home", ""};
  KroNetCtlScanParam parameters = {};
  parameters.size = 64;
  EXPECT_EQ(Code(kroNetCtlScanHul(ssids, 11, &parameters)), 0x8041219e);
  EXPECT_EQ(Code(kroNetCtlScanHul(ssids, 11, nullptr)), 0x80412191);
  EXPECT_EQ(Code(kroNetCtlScanHul(ssids, 2, nullptr)), 0x80412190);
  EXPECT_EQ(Code(kroNetCtlScanHul(ssids + 2, 1, nullptr)), 0x80412184);
  EXPECT_EQ(Code(kroNetCtlGetScanInfoBssidHul(&info_.bssid, 0)), 0x80412184);
  EXPECT_EQ(Code(kroNetCtlGetScanInfoByBssidHul(nullptr, &info_, nullptr, nullptr)), 0x80412184);
}

TEST_F(WifiDriverTest, AScanThatRunsKeepsOthersOutAndOneThatFailsHasNoResults) {
  Scan({});
  requests.Rest();
  std::promise<void> go_on;
  stand_in = [&](std::span<uint8_t>) {
    go_on.get_future().wait();
    return -platform::kBusy;
  };
  ASSERT_EQ(kroNetCtlScanHul(nullptr, 0, nullptr), 0);
  requests.Next(1);
  EXPECT_EQ(Code(kroNetCtlScanHul(nullptr, 0, nullptr)), 0x80412187);
  EXPECT_EQ(Code(kroNetCtlGetScanInfoBssidHul(&info_.bssid, 1)), 0x80412199);
  EXPECT_EQ(kroNetCtlGetScanInfoBssidForSsidListScanHul(&info_.bssid, 1), 0);
  go_on.set_value();
  EXPECT_TRUE(steps_.Follow({ScannedIn(KRO_NET_CTL_STATE_DISCONNECTED, 0x80410110)}));
  EXPECT_THAT(Found(kroNetCtlGetScanInfoBssidHul), ElementsAre());

  lab::Run("ip link delete wlan0");
  ASSERT_EQ(kroNetCtlScanHul(nullptr, 0, nullptr), 0);
  EXPECT_TRUE(steps_.Follow({ScannedIn(KRO_NET_CTL_STATE_DISCONNECTED, 0x80411302)}));
}

TEST_F(WifiDriverTest, AScanRequestHoldsOnlyWhatWasGiven) {
  const std::vector<char> unterminated(32, 'n');
  const std::string elements(1024, 'e');
  KroNetCtlScanParam parameters = {72, 3, {1, 2, 3, 4, 5, 6, 7, 8}, {elements.data(), 1024},
                                   {}, {}};
  std::string timing;
  for (uint32_t word : parameters.timing) timing += Word(word);
  const std::string expected = Word(1468) + Word(35008) + Word(3) +
                               "\1\0\1\2\3\4\5\6\7\10\11\12\13\14\15\16\1\2\0\0\0\0\0\0"s +
                               Name("a") + Name(std::string(32, 'n')) + std::string(292, '\0') +
                               Word(100) + Word(100) + timing + Word(1024) + elements;
  EXPECT_EQ(Scan({"a", unterminated.data()}, &parameters), expected);
  EXPECT_EQ(Scan({}).substr(400), expected.substr(400)) << "the last parameters stay";

  const std::pair<uint32_t, KroNetCtlElements> kLeftOut[] = {
      {0, {elements.data(), 10}}, {2, {elements.data(), 1025}}, {2, {nullptr, 10}}};
  for (const auto& [options, given] : kLeftOut) {
    parameters.options = options;
    parameters.elements = given;
    const std::string request = Scan({}, &parameters);
    EXPECT_EQ(request.substr(8, 4), Word(0));
    EXPECT_EQ(request.substr(408), std::string(36, '\0'));
  }
}

TEST_F(WifiDriverTest, ReadsOnlyEntriesThatLieInTheBuffer) {
  const auto entry = [](uint8_t number, uint16_t size, uint16_t elements_size) {
    std::string bytes = Word(elements_size << 16 | size) + Word(~0u) + std::string(32, 's');
    bytes += "\2\0\x5e\0\0"s + static_cast<char>(number);
    bytes.resize(132);
    return bytes;
  };
  for (uint16_t wrong_size : {0, 131, 65535}) {
    const std::string answer = Word(1000) + entry(1, 137, 500) + "abcde" + entry(2, wrong_size, 0);
    stand_in = [&](std::span<uint8_t> buffer) {
      std::ranges::copy(answer, buffer.begin() + 8);
      return 0;
    };
    Scan({});
    EXPECT_THAT(Found(kroNetCtlGetScanInfoBssidHul), ElementsAre(Bssid(1)));
  }
  const KroNetEtherAddr first = Bssid(1);
  for (const auto& [room, expected] : {std::pair(3u, "abc"), std::pair(600u, "abcde")}) {
    std::vector<char> elements(room);
    uint32_t size = room;
    ASSERT_EQ(kroNetCtlGetScanInfoByBssidHul(&first, &info_, elements.data(), &size), 0);
    EXPECT_EQ(std::string(elements.data(), size), expected);
    EXPECT_EQ(info_.ssid_length, 32u);
  }
}

TEST_F(WifiDriverTest, AJoinCarriesTheCallersElementsButNotAFullBlock) {
  KroNetCtlConnectConf conf = WifiConf("Cafe", 0, "");
  conf.join_option = 9;
  const std::string longest(1023, 'a');
  const std::string full(1024, 'f');
  const std::tuple<std::string, std::string, uint32_t, std::string> kCases[] = {
      {longest, longest, 3, Word(1023) + Word(1023) + longest + longest},
      {full, "bb", 2, Word(0) + Word(2) + "bb"},
  };
  for (auto [first, second, blocks, end] : kCases) {
    conf.join_elements[0] = {first.data(), static_cast<uint32_t>(first.size())};
    conf.join_elements[1] = {second.data(), static_cast<uint32_t>(second.size())};
    ASSERT_EQ(kroNetCtlConnectConfHul(&conf), 0);
    std::ranges::fill(second, '!');
    ASSERT_TRUE(Connects(0));
    EXPECT_EQ(requests.Rest().at(0).substr(8),
              Word(blocks) + Name("Cafe") + std::string(132, '\0') + Word(9) + end);
    ASSERT_TRUE(Disconnects());
  }
}

TEST_F(WifiDriverTest, AJoinIsRepeatedWhereThatMayHelp) {
  const struct {
    int32_t security;
    uint32_t error;
    std::string authentications;
  } kCases[] = {{1, 0x80411603, "01"}, {2, 0x80411603, "0"}, {1, 0x80411601, "0000"}};
  for (const auto& row : kCases) {
    stand_in = [&](std::span<uint8_t>) { return static_cast<int32_t>(row.error); };
    const KroNetCtlConnectConf conf = WifiConf("Home", row.security, "thirteen char");
    ASSERT_EQ(kroNetCtlConnectConfHul(&conf), 0);
    ASSERT_TRUE(steps_.Follow({kRequested, FailedIn(KRO_NET_CTL_STATE_CONNECTING, row.error)}));
    std::string authentications;
    for (const std::string& request : requests.Rest()) authentications += '0' + request[48];
    EXPECT_EQ(authentications, row.authentications);
  }

  stand_in = [](std::span<uint8_t>) {
    kroNetCtlDisconnectHul();
    return static_cast<int32_t>(platform::kNetworkNotFound);
  };
  const KroNetCtlConnectConf conf = WifiConf("Cafe", 0, "");
  ASSERT_EQ(kroNetCtlConnectConfHul(&conf), 0);
  EXPECT_TRUE(steps_.Follow({kRequested, DisconnectedFrom(KRO_NET_CTL_STATE_CONNECTING)}));
  EXPECT_EQ(requests.Rest().size(), 1u);
}

}  // namespace
