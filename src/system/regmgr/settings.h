// Every setting that this process reads, under one name.
//
// Readers say setting::kUsbPower; a settings text (lab/sample_device/settings) says "UsbPower". A
// text's size is its reader's buffer with the zero byte, a binary value's its exact size. Settings
// that each user or companion has are lists of 16, by slot: setting::kUserId[3], "UserId[3]".
#pragma once

#include <array>
#include <cstdint>

enum class SettingType : uint16_t { kInteger = 0, kText = 1, kBinary = 2 };

struct Setting {
  const char* name;
  uint32_t id;
  SettingType type;
  uint16_t size;
};

//  name, id, type, size
#define RYX_SETTINGS(X)                                                                   \
  /* power: USB power at start; the standby test's pattern (0 off) and delay (s) */       \
  X(UsbPower, 0xc6ffa0f0, kInteger, 4)                                                    \
  X(StandbyTestPattern, 0x5c5d256d, kInteger, 4)                                          \
  X(StandbyTestDelay, 0x65676e2f, kInteger, 4)                                            \
  /* time: the zone's index, 1 to follow its daylight-saving rule, seconds from the       \
     battery-backed clock to network time */                                              \
  X(TimeZone, 0x226d2dc4, kInteger, 4)                                                    \
  X(DaylightSaving, 0x56e7241d, kInteger, 4)                                              \
  X(NetworkTimeOffset, 0xeb46e324, kBinary, 8)                                            \
  /* the system */                                                                        \
  X(SystemSoftwareVersion, 0xec5ae324, kInteger, 4)                                       \
  X(SystemLanguage, 0x256e2dc4, kInteger, 4)                                              \
  X(HostName, 0x51e6241d, kText, 65)                                                      \
  X(ProductCode, 0x2f447ea1, kInteger, 4)                                                 \
  X(FakeFinalized, 0x05e1f1a6, kInteger, 4)                                               \
  X(IduMode, 0x2f427ca1, kInteger, 4)                                                     \
  X(DiscCopyMode, 0xd45d21ea, kInteger, 4)                                                \
  X(CompanionWakeup, 0x6c457da1, kInteger, 4)                                             \
  /* the online service */                                                                \
  X(OnlineEnvironment, 0x3d9d276c, kText, 17)                                             \
  X(OnlineDebug, 0x75acc47d, kInteger, 4)                                                 \
  X(OnlineTestPatch, 0x6423f0a5, kInteger, 4)                                             \
  X(OnlineProxyEnabled, 0x396d53e3, kInteger, 4)                                          \
  X(OnlineProxyServer, 0xfaa01d27, kText, 256)                                            \
  X(OnlineProxyPort, 0x3ee92dc4, kInteger, 4)                                             \
  X(OnlineProxyUser, 0xddfba1f0, kText, 65)                                               \
  X(OnlineProxyPassword, 0x04a7ee53, kText, 65)                                           \
  /* updates */                                                                           \
  X(UpdateTimer, 0x5163a41d, kInteger, 4)                                                 \
  X(UpdateCheck, 0xae9da1ee, kInteger, 4)                                                 \
  X(UpdateListAddress, 0xe1a41c27, kText, 513)                                            \
  X(PatchCheck, 0x642ef0a5, kInteger, 4)                                                  \
  X(AutomaticDownload, 0x226e56e3, kInteger, 4)                                           \
  /* the network counts as enabled, and the access point works, while both are not 0 */   \
  X(NetworkEnabled, 0x3004216c, kInteger, 4)                                              \
  X(NetworkInStandby, 0x1fa56e2d, kInteger, 4)                                            \
  X(AccessPointEnabled, 0x33412cc4, kInteger, 4)                                          \
  X(AccessPointInStandby, 0xecd1e024, kInteger, 4)                                        \
  X(AccessPointSsid, 0x47ce261d, kText, 33)                                               \
  X(AccessPointKey, 0xb83023ee, kText, 65)                                                \
  X(AccessPointChannel, 0x7800c07d, kInteger, 4)                                          \
  /* the connection: device 0 Ethernet, 1 Wi-Fi; Wi-Fi mode 0 SSID and key, 1 AOSS */     \
  X(NetworkDevice, 0xb80421ee, kInteger, 4)                                               \
  X(WifiMode, 0x34f754e3, kInteger, 4)                                                    \
  X(WifiSsid, 0x34f052e3, kText, 33)                                                      \
  X(WifiSecurity, 0xd063a3f0, kInteger, 4)                                                \
  X(WifiKeyWep, 0x09396f2d, kText, 27)                                                    \
  X(WifiKeyWpa, 0xfa4de724, kText, 65)                                                    \
  X(Aoss1Ssid, 0xf7071927, kText, 33)                                                     \
  X(Aoss1Key, 0x34cd5be3, kText, 27)                                                      \
  X(Aoss2Ssid, 0x780ec77d, kText, 33)                                                     \
  X(Aoss2Key, 0x303e206c, kText, 27)                                                      \
  X(Aoss3Ssid, 0xb83e22ee, kText, 33)                                                     \
  X(Aoss3Key, 0x39e77ba1, kText, 65)                                                      \
  X(Aoss4Ssid, 0x47c0251d, kText, 33)                                                     \
  X(Aoss4Key, 0x0903eb53, kText, 65)                                                      \
  /* addresses over Wi-Fi; method 0 DHCP, 1 static, 2 PPPoE; DNS 0 automatic, 1 manual */ \
  X(WifiMtu, 0xd063e1f1, kInteger, 4)                                                     \
  X(WifiIpMethod, 0xb80340ef, kInteger, 4)                                                \
  X(WifiDhcpHostName, 0x093e8e51, kText, 256)                                             \
  X(WifiPppoeUser, 0x34f033e0, kText, 128)                                                \
  X(WifiPppoePassword, 0xfa4d8320, kText, 128)                                            \
  X(WifiAddress, 0x47fd4418, kText, 16)                                                   \
  X(WifiNetmask, 0xf73a7d21, kText, 16)                                                   \
  X(WifiDefaultRoute, 0x3003476b, kText, 16)                                              \
  X(WifiDnsMode, 0x09390c25, kInteger, 4)                                                 \
  X(WifiPrimaryDns, 0x33724dcd, kText, 16)                                                \
  X(WifiSecondaryDns, 0x7833a477, kText, 16)                                              \
  X(WifiProxyEnabled, 0x34f0d3e2, kInteger, 4)                                            \
  X(WifiProxyServer, 0xfa4d6326, kText, 256)                                              \
  X(WifiProxyPort, 0x47fda41e, kInteger, 4)                                               \
  /* the same over Ethernet */                                                            \
  X(EthernetMtu, 0xd064a9f0, kInteger, 4)                                                 \
  X(EthernetIpMethod, 0xb80927ee, kInteger, 4)                                            \
  X(EthernetDhcpHostName, 0x7839cc7d, kText, 256)                                         \
  X(EthernetPppoeUser, 0x30092b6c, kText, 128)                                            \
  X(EthernetPppoePassword, 0x34fa5ee3, kText, 128)                                        \
  X(EthernetAddress, 0xd069a0f0, kText, 16)                                               \
  X(EthernetNetmask, 0x09336e2d, kText, 16)                                               \
  X(EthernetDefaultRoute, 0xfa47e024, kText, 16)                                          \
  X(EthernetDnsMode, 0x69b5f4a5, kInteger, 4)                                             \
  X(EthernetPrimaryDns, 0x337828c4, kText, 16)                                            \
  X(EthernetSecondaryDns, 0x47f7221d, kText, 16)                                          \
  X(EthernetProxyEnabled, 0x3035266c, kInteger, 4)                                        \
  X(EthernetProxyServer, 0x34c651e3, kText, 256)                                          \
  X(EthernetProxyPort, 0xd055a2f0, kInteger, 4)

namespace setting {

enum Id : uint32_t {
#define RYX_SETTING_ID(name, id, type, size) k##name = id,
  RYX_SETTINGS(RYX_SETTING_ID)
#undef RYX_SETTING_ID
};

using SlotIds = std::array<uint32_t, 16>;

// Values below 1: the slot is empty.
inline constexpr SlotIds kUserId = {
    0x2a447ca1, 0xab9c21ee, 0xe9d1e224, 0x239e266c, 0x6ba9c57d, 0x7a24f1a5, 0x276852e3, 0xe4a31c27,
    0x20e42cc4, 0xc3f4a0f0, 0x1aaaef53, 0x5468251d, 0x1aab6d2d, 0x2a497ca1, 0xab9321ee, 0xe9dce224};
inline constexpr SlotIds kUserName = {
    0x239d256c, 0x6bacc67d, 0x7a23f2a5, 0x276d51e3, 0xe4a01f27, 0x20e92fc4, 0xc3fba3f0, 0x1aa7ec53,
    0x546b261d, 0x1aae6e2d, 0x2a4e7fa1, 0xab9622ee, 0xe9dfe124, 0x2390256c, 0x6ba3c67d, 0x7a2ef2a5};
inline constexpr SlotIds kUserAccountId = {
    0x1aa7692d, 0x2a4578a1, 0xab9f25ee, 0xe9d0e624, 0x2399226c, 0x6ba8c17d, 0x7a27f5a5, 0x276956e3,
    0xe4ac1827, 0x20e528c4, 0xc3f7a4f0, 0x1aabeb53, 0x546f211d, 0x1aaa692d, 0x2a4a78a1, 0xab9225ee};
inline constexpr SlotIds kUserNeighbourhood = {
    0xab9d90ef, 0xe9d25325, 0x239f976d, 0x6bae747c, 0x7a2540a4, 0x276be3e2, 0xe4a2ad26, 0x20eb9dc5,
    0xc3f511f1, 0x1aa95e52, 0x5469941c, 0x1aacdc2c, 0x2a48cda0, 0xab9090ef, 0xe9dd5325, 0x2392976d};

// The registered companion devices: a number that wakes the console, the user whom it wakes it for,
// and a hardware address as it goes over the wire. Zeros: the slot is empty.
inline constexpr SlotIds kCompanionCredential = {
    0x666d2fc4, 0x857fa3f0, 0x5c23ec53, 0x12e7261d, 0x5c226e2d, 0x6cc27fa1, 0xed1a22ee, 0xaf5be124,
    0x6514256c, 0x2d27c67d, 0x3caaf2a5, 0x61e251e3, 0xa2291f27, 0x66622fc4, 0x8572a3f0, 0x5c30ec53};
inline constexpr SlotIds kCompanionUserId = {
    0x3ca0f1a5, 0x61ec52e3, 0xa2271c27, 0x66682cc4, 0x8578a0f0, 0x5c26ef53, 0x12e4251d, 0x5c2f6d2d,
    0x6ccd7ca1, 0xed1721ee, 0xaf58e224, 0x6511266c, 0x2d20c57d, 0x3caff1a5, 0x61e152e3, 0xa2341c27};
inline constexpr SlotIds kCompanionAddress = {
    0x43ec2fc4, 0xa0fca3f0, 0x79a2ec53, 0x3760261d, 0x79a36e2d, 0x49417fa1, 0xc89b22ee, 0x8ad4e124,
    0x4095256c, 0x08a4c67d, 0x192bf2a5, 0x446551e3, 0x87a81f27, 0x43e12fc4, 0xa0f3a3f0, 0x79afec53};

}  // namespace setting

// The same for whoever writes settings.
inline constexpr Setting kSettings[] = {
#define RYX_SETTING_ROW(name, id, type, size) {#name, id, SettingType::type, size},
    RYX_SETTINGS(RYX_SETTING_ROW)
#undef RYX_SETTING_ROW
};

struct SlotSetting {
  const char* name;
  const setting::SlotIds& ids;
  SettingType type;
  uint16_t size;
};

inline constexpr SlotSetting kSlotSettings[] = {
    {"UserId", setting::kUserId, SettingType::kInteger, 4},
    {"UserName", setting::kUserName, SettingType::kText, 17},
    {"UserAccountId", setting::kUserAccountId, SettingType::kBinary, 8},
    {"UserNeighbourhood", setting::kUserNeighbourhood, SettingType::kInteger, 4},
    {"CompanionCredential", setting::kCompanionCredential, SettingType::kInteger, 4},
    {"CompanionUserId", setting::kCompanionUserId, SettingType::kInteger, 4},
    {"CompanionAddress", setting::kCompanionAddress, SettingType::kBinary, 6},
};
