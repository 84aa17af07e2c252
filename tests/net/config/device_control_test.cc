#include <cstring>
#include <fstream>
#include <vector>

#include "net/config/ether_control.h"
#include "net/config/interface_config.h"
#include "net/config/wlan_control.h"
#include "net/libnet/event_callback.h"
#include "net/libnet/info/own_network_fixture.h"

namespace {

using testing::Pair;

constexpr uint32_t kRefused = 0x8041130e;
constexpr uint32_t kNotSupported = 0x8041012d;
constexpr int32_t kWlan = KRO_NET_IF_WLAN0;

using Bytes = std::vector<uint8_t>;

std::pair<uint32_t, uint32_t> Header(const Bytes& buffer) {
  uint32_t words[2];
  memcpy(words, buffer.data(), sizeof words);
  return {words[0], words[1]};
}

void PutWord(Bytes* buffer, size_t offset, uint32_t word) {
  memcpy(&buffer->at(offset), &word, sizeof word);
}

// Returns the name in a network's description.
std::string NameIn(const uint8_t* description) {
  return reinterpret_cast<const char*>(description + 8);
}

class DeviceControl : public OwnNetworkTest {
 protected:
  DeviceControl() {
    std::ofstream(device_.folder() / "access_points") << "02:00:5e:00:00:01 1 -48 none One\n"
                                                         "02:00:5e:00:00:02 6 -70 none Two\n";
    EXPECT_EQ(kroNetConfigUpInterface(kWlan), 0);
  }

  static Bytes JoinRequest(const char (&name)[4]) {
    Bytes request(192);
    PutWord(&request, 12, 3);
    memcpy(&request[16], name, 3);
    return request;
  }

  const uint8_t* answer_ = nullptr;
  int32_t count_ = -1;
};

TEST_F(DeviceControl, AScanPointsAtItsEntries) {
  const Bytes request(444);
  const auto scan = [&](int32_t interface, Bytes& buffer) {
    return Code(kroNetConfigWlanScan(interface, request.data(), request.size(), buffer.data(),
                                     buffer.size(), &answer_, &count_));
  };
  Bytes small(443), buffer(1000, 0xff);
  EXPECT_EQ(scan(kWlan, small), kRefused);
  EXPECT_EQ(scan(KRO_NET_IF_ETH0, buffer), kNotSupported);
  EXPECT_EQ(scan(KRO_NET_IF_BT0, buffer), 0x80410106);
  EXPECT_EQ(answer_, nullptr);
  EXPECT_EQ(count_, -1);

  ASSERT_EQ(scan(kWlan, buffer), 0);
  EXPECT_THAT(Header(buffer), Pair(444, 1000));
  ASSERT_EQ(count_, 2);
  EXPECT_EQ(NameIn(answer_), "One");
  EXPECT_EQ(NameIn(answer_ + 132), "Two");
}

TEST_F(DeviceControl, AStationJoinsAndLeaves) {
  Bytes buffer(2240), signal(KRO_NET_WLAN_RSSI_INFO_SIZE);
  const auto join = [&](const Bytes& request) {
    return Code(
        kroNetConfigWlanInfraScanJoin(kWlan, request.data(), buffer.data(), 2240, &answer_));
  };
  EXPECT_EQ(join(JoinRequest("Six")), 0x80411601);
  EXPECT_EQ(answer_, nullptr);
  ASSERT_EQ(join(JoinRequest("Two")), 0);
  EXPECT_EQ(NameIn(answer_), "Two");

  EXPECT_EQ(kroNetConfigWlanInfraGetRssiInfo(kWlan, signal.data()), 0);
  EXPECT_THAT(Header(signal), Pair(0, 16));
  EXPECT_EQ(static_cast<int8_t>(signal[12]), -70);
  EXPECT_EQ(kroNetConfigWlanInfraLeave(kWlan), 0);
  EXPECT_EQ(Code(kroNetConfigWlanInfraGetRssiInfo(kWlan, signal.data())), 0x80410139);
}

TEST_F(DeviceControl, AJoinRequestIsAsLongAsItsElementsSay) {
  const struct {
    uint8_t present;
    uint32_t first, second, room;
    uint32_t sent;  // 0: refused
  } kCases[] = {
      {0, 5000, 5000, 192, 192},   {1, 10, 5000, 2240, 202}, {2, 5000, 20, 2240, 212},
      {3, 1024, 1024, 2240, 2240}, {3, 1024, 1024, 2239, 0}, {1, 1025, 0, 2240, 0},
      {3, 10, ~0u, 2240, 0},       {0, 0, 0, 191, 0},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(&c - kCases);
    Bytes request = JoinRequest("One"), buffer(c.room);
    request[8] = c.present;
    PutWord(&request, 184, c.first);
    PutWord(&request, 188, c.second);
    request.resize(std::max(c.sent, 192u), 0xee);
    EXPECT_EQ(
        Code(kroNetConfigWlanInfraScanJoin(kWlan, request.data(), buffer.data(), c.room, &answer_)),
        c.sent != 0 ? 0 : kRefused);
    EXPECT_THAT(Header(buffer), Pair(c.sent, c.sent != 0 ? c.room : 0));
    if (c.sent != 0) {
      EXPECT_EQ(buffer[c.sent - 1], request.back());
    }
  }
}

TEST_F(DeviceControl, AnAccessPointStartsAndStops) {
  lab::Run("ip link set wlan1 address 02:00:00:00:00:05");
  Bytes settings(KRO_NET_WLAN_AP_SETTINGS_SIZE);
  settings[190] = 15;
  EXPECT_EQ(Code(kroNetConfigWlanApStart(KRO_NET_IF_WLAN1, settings.data())), 0x80411641);
  settings[190] = 6;
  EXPECT_EQ(kroNetConfigWlanApStart(KRO_NET_IF_WLAN1, settings.data()), 0);
  EXPECT_THAT(Header(settings), Pair(276, 276));
  EXPECT_EQ(settings[189], 5);
  EXPECT_EQ(kroNetConfigWlanApStop(KRO_NET_IF_WLAN1), 0);
}

TEST_F(DeviceControl, RecordsThatNoDriverKnowsAreFramedAllTheSame) {
  const struct {
    int32_t (*call)(int32_t, void*);
    uint32_t in, out;
  } kCases[] = {
      {kroNetConfigWlanGetDeviceConfig, 0, 12},
      {kroNetConfigWlanSetDeviceConfig, 12, 0},
      {kroNetConfigWlanAdhocCreate, 276, 0},
      {kroNetConfigWlanAdhocJoin, 276, 0},
      {kroNetConfigWlanAdhocGetWakeOnWlanInfo, 0, 4236},
      {kroNetConfigWlanAdhocTlqEmuSetWakeOnWlan, 92, 0},
      {kroNetConfigWlanAdhocTlqEmuGetWakeOnWlanInfo, 0, 372},
      {kroNetConfigWlanDiagGetDeviceInfo, 0, 56},
      {kroNetConfigWlanDiagSetAntenna, 12, 0},
  };
  for (const auto& c : kCases) {
    Bytes record(c.in + c.out, 0xff);
    EXPECT_EQ(Code(c.call(kWlan, record.data())), kNotSupported);
    EXPECT_THAT(Header(record), Pair(c.in, c.out));
    EXPECT_EQ(Code(c.call(kWlan, nullptr)), kRefused);
  }

  // No room for the header, the count or the request.
  Bytes seven(7), eleven(11), request(184);
  EXPECT_EQ(Code(kroNetConfigWlanAdhocSetWakeOnWlan(kWlan, seven.data(), 7)), kRefused);
  EXPECT_EQ(Code(kroNetConfigWlanBackgroundScanQuery(kWlan, eleven.data(), 11, &answer_, &count_)),
            kRefused);
  EXPECT_EQ(Code(kroNetConfigWlanAdhocScanJoin(kWlan, request.data(), eleven.data(), 11, &answer_)),
            kRefused);
}

TEST_F(DeviceControl, EthernetTellsOfItsLink) {
  uint32_t mode = ~0u;
  EXPECT_EQ(kroNetConfigEtherGetLinkMode(KRO_NET_IF_ETH0, &mode), 0);
  EXPECT_EQ(mode & KRO_NET_ETHER_LINK_PRESENT, 0);
  ConnectEth0();
  EXPECT_EQ(kroNetConfigEtherSetLinkMode(KRO_NET_IF_ETH0, 0), 0);
  EXPECT_EQ(kroNetConfigEtherGetLinkMode(KRO_NET_IF_ETH0, &mode), 0);
  EXPECT_EQ(mode & KRO_NET_ETHER_LINK_PRESENT, 1);

  uint64_t events = 0;
  const auto keep = [](int32_t, uint64_t got, void* kept, void*) -> uint64_t {
    *static_cast<uint64_t*>(kept) = got;
    return 0;
  };
  ASSERT_EQ(kroNetEventCallbackCreate(KRO_NET_IF_ETH0, keep, &events, 0), 0);
  EXPECT_EQ(kroNetConfigEtherPostPlugInOutEvent(KRO_NET_IF_ETH0), 0);
  EXPECT_EQ(kroNetEventCallbackWaitCB(0, nullptr, 0), 0);
  EXPECT_EQ(events, platform::kEthernetLinkEvent);

  int32_t value = 7;
  EXPECT_EQ(Code(kroNetConfigEtherDiagMdioReadReg(KRO_NET_IF_ETH0, 0, 1, &value)), kNotSupported);
  EXPECT_EQ(value, 7);
}

}  // namespace
