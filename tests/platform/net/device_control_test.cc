#include "platform/net/device_control.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <string>
#include <string_view>
#include <vector>

#include "lab/network_lab.h"
#include "platform/net/network_interface.h"
#include "support/device.h"

namespace platform {
namespace {

constexpr int32_t kNotFound = static_cast<int32_t>(kNetworkNotFound);
constexpr int32_t kWrong = static_cast<int32_t>(kWrongKey);

class DeviceControlTest : public testing::Test {
 protected:
  DeviceControlTest() {
    std::ofstream(device_.folder() / "access_points")
        << "# comment\n\n"
           "02:00:5e:00:00:01  1 -48 wpa2 \"a \\\"secret\\\"\" Home sweet home\n"
           "02:00:5e:00:00:02  6 -70 wep \"0102030a0B\" Old\n"
           "02:00:5e:00:00:03 11 -90 none Open\n"
           "02:00:5e:00:00:04 11 -90 wpa \"" +
               std::string(64, 'f') +
               "\" Raw\n"
               "02:00:5e:00:00:05 11 -90 unknown Wrong\n"
               "02:00:5e 11\n";
    EXPECT_EQ(SetInterfaceUp("wlan0", true), 0);
  }

  template <typename T>
  static T Get(const std::vector<uint8_t>& buffer, size_t offset) {
    T value;
    memcpy(&value, &buffer.at(offset), sizeof value);
    return value;
  }
  static void Put(std::vector<uint8_t>* buffer, size_t offset, std::string_view text) {
    memcpy(&buffer->at(offset), text.data(), text.size());
  }
  static void Put(std::vector<uint8_t>* buffer, size_t offset, uint32_t value) {
    memcpy(&buffer->at(offset), &value, sizeof value);
  }

  enum Security : uint32_t { kNone = 0, kWep = 1, kWpa = 2 };
  struct Key {
    Security security;
    std::string_view bytes;
    uint8_t form = 1;
  };
  // Joins a network. The driver's answer is in `buffer_` afterwards.
  int32_t Join(std::string_view name, const Key& key) {
    buffer_.assign(2240, 0);
    Put(&buffer_, 12, static_cast<uint32_t>(name.size()));
    Put(&buffer_, 16, name);
    Put(&buffer_, 52, key.security);
    if (key.security == kWep) Put(&buffer_, 56, key.bytes.size() == 5 ? 1u : 2u);
    Put(&buffer_, key.security == kWep ? 64 : 116, key.bytes);
    buffer_[179] = key.form;
    return ControlDevice("wlan0", kWifiJoin, buffer_);
  }

  TestDevice device_{lab::OwnNetwork()};
  std::vector<uint8_t> buffer_;
};

TEST_F(DeviceControlTest, ScansForAllOrSomeNetworks) {
  buffer_.assign(35008, 0);
  ASSERT_EQ(ControlDevice("wlan0", kWifiScan, buffer_), 0);
  ASSERT_EQ(Get<uint32_t>(buffer_, 8), 4u);
  constexpr size_t kFirst = 12;
  EXPECT_EQ(Get<uint16_t>(buffer_, kFirst), 132);
  EXPECT_EQ(Get<uint32_t>(buffer_, kFirst + 4), 15u);
  EXPECT_STREQ(reinterpret_cast<char*>(&buffer_[kFirst + 8]), "Home sweet home");
  EXPECT_EQ(buffer_[kFirst + 45], 1) << "last byte of its address";
  EXPECT_EQ(buffer_[kFirst + 46], 1) << "channel";
  EXPECT_EQ(Get<int16_t>(buffer_, kFirst + 50), -48);
  EXPECT_EQ(Get<uint32_t>(buffer_, kFirst + 104), 1u) << "protected by WPA2";
  EXPECT_EQ(buffer_[kFirst + 109], 0x08);
  EXPECT_EQ(buffer_[kFirst + 110], 0x02);

  buffer_.assign(4288, 0);
  buffer_[29] = 1;
  Put(&buffer_, 36, 4u);
  Put(&buffer_, 40, "Open");
  ASSERT_EQ(ControlDevice("wlan0", kWifiScan, buffer_), 0);
  EXPECT_EQ(Get<uint32_t>(buffer_, 8), 1u);
  EXPECT_STREQ(reinterpret_cast<char*>(&buffer_[kFirst + 8]), "Open");

  buffer_.assign(444, 0);
  ASSERT_EQ(ControlDevice("wlan0", kWifiScan, buffer_), 0);
  EXPECT_EQ(Get<uint32_t>(buffer_, 8), 3u) << "as many as fit";
  buffer_.assign(443, 0);
  EXPECT_EQ(ControlDevice("wlan0", kWifiScan, buffer_), -kInvalid);
}

TEST_F(DeviceControlTest, JoinsWithTheRightKeyOnly) {
  const struct {
    std::string_view name;
    Key key;
    int32_t result;
  } kCases[] = {
      {"Nowhere", {kNone, ""}, kNotFound},
      {"Home", {kWpa, "a \"secret\""}, kNotFound},
      {"Home sweet home", {kWpa, "a \"secret\""}, 0},
      {"Home sweet home", {kWpa, "a \"secret"}, kWrong},
      {"Home sweet home", {kNone, ""}, kWrong},
      {"Old", {kWep, "\x01\x02\x03\x0a\x0b"}, 0},
      {"Old", {kWep, "0102030a0B\0\0\0"}, kWrong},
      {"Open", {kNone, ""}, 0},
      {"Open", {kWpa, "12345678"}, kWrong},
      {"Raw",
       {kWpa,
        "\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff"
        "\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff",
        2},
       0},
  };
  for (const auto& [name, key, result] : kCases) {
    SCOPED_TRACE(name);
    EXPECT_EQ(Join(name, key), result);
    if (result != 0) continue;
    EXPECT_EQ(std::string_view(reinterpret_cast<char*>(&buffer_[16]), name.size()), name);
  }

  ASSERT_EQ(Join("Open", {kNone, ""}), 0);
  buffer_.assign(16, 0);
  EXPECT_EQ(ControlDevice("wlan0", kWifiGetSignal, buffer_), 0);
  EXPECT_EQ(Get<int32_t>(buffer_, 12), -90);
  EXPECT_EQ(buffer_[8], 20);
  ASSERT_EQ(ControlDevice("wlan0", kWifiLeave, {}), 0);
  EXPECT_EQ(ControlDevice("wlan0", kWifiGetSignal, buffer_), -kNotConnected);
}

TEST_F(DeviceControlTest, StartsTheAccessPointOnAnAllowedChannel) {
  buffer_.assign(276, 0);
  buffer_[190] = 15;
  EXPECT_EQ(ControlDevice("wlan1", kWifiStartAccessPoint, buffer_),
            static_cast<int32_t>(kChannelNotAllowed));
  buffer_[190] = 6;
  Put(&buffer_, 152, "console");
  EXPECT_EQ(ControlDevice("wlan1", kWifiStartAccessPoint, buffer_), 0);
  InterfaceRecord wlan1;
  ASSERT_EQ(GetInterface("wlan1", &wlan1), 0);
  EXPECT_EQ(memcmp(&buffer_[184], wlan1.hardware_address, 6), 0);
  EXPECT_EQ(buffer_[190], 6);
  EXPECT_STREQ(reinterpret_cast<char*>(&buffer_[152]), "console");
}

TEST_F(DeviceControlTest, KnowsTheEthernetLink) {
  buffer_.assign(4, 0);
  ASSERT_EQ(ControlDevice("eth0", kEthernetGetLinkMode, buffer_), 0);
  EXPECT_EQ(buffer_[0] & 1, 0);
  ASSERT_EQ(SetInterfaceUp("eth0", true), 0);
  ASSERT_EQ(ControlDevice("eth0", kEthernetGetLinkMode, buffer_), 0);
  EXPECT_EQ(buffer_[0] & 1, 1);
  EXPECT_EQ(ControlDevice("eth0", 0x50280001, {}), -kNotSupported);
  EXPECT_EQ(ControlDevice("wlan0", 0x50120003, buffer_), -kNotSupported);
  EXPECT_EQ(ControlDevice("eth1", kEthernetGetLinkMode, buffer_), -kNotConfigured);
}

}  // namespace
}  // namespace platform
