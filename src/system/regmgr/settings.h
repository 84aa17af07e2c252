// The names and ids of all settings that this process reads.
//
// To read a setting, give its name to one of the functions in regmgr.h:
//
//   int32_t zone;
//   if (kroRegMgrGetInt(setting::kTimeZone, &zone) == 0) ...
//
// Most settings exist once on a console. They are the rows of setting_rows.inc, which also says
// what their values mean. A few exist once for each user or companion device: they are lists of 16
// ids, one for each slot, so the id of the fourth user is setting::kUserId[3].
//
// To add a setting, take its id and type from the main system, which writes all settings, and add a
// row to setting_rows.inc. The size of a text is the size of its longest value, including the zero
// byte at the end. The size of a binary value is exact. Then give the setting a value in
// lab/sample_device/settings, from which tests and ./run make their settings.
#pragma once

#include <array>
#include <cstdint>

enum class SettingType : uint16_t { kInteger = 0, kText = 1, kBinary = 2 };

// What is known about a setting of setting_rows.inc.
struct Setting {
  const char* name;  // without the "k", as in lab/sample_device/settings
  uint32_t id;
  SettingType type;
  uint16_t size;
};

namespace setting {

// The ids of the settings in setting_rows.inc: kUsbPower and so on.
enum Id : uint32_t {
#define X(name, id, type, size) k##name = id,
#include "system/regmgr/setting_rows.inc"
#undef X
};

// The ids of a setting that has a value in each of 16 slots.
using SlotIds = std::array<uint32_t, 16>;

// The id of the user in each slot. A value below 1 means that the slot is empty.
inline constexpr SlotIds kUserId = {
    0x2a447ca1, 0xab9c21ee, 0xe9d1e224, 0x239e266c, 0x6ba9c57d, 0x7a24f1a5, 0x276852e3, 0xe4a31c27,
    0x20e42cc4, 0xc3f4a0f0, 0x1aaaef53, 0x5468251d, 0x1aab6d2d, 0x2a497ca1, 0xab9321ee, 0xe9dce224};
// The name by which the user is known on this console.
inline constexpr SlotIds kUserName = {
    0x239d256c, 0x6bacc67d, 0x7a23f2a5, 0x276d51e3, 0xe4a01f27, 0x20e92fc4, 0xc3fba3f0, 0x1aa7ec53,
    0x546b261d, 0x1aae6e2d, 0x2a4e7fa1, 0xab9622ee, 0xe9dfe124, 0x2390256c, 0x6ba3c67d, 0x7a2ef2a5};
// The number of the user's account at the online service, or 0 if the user has none.
inline constexpr SlotIds kUserAccountId = {
    0x1aa7692d, 0x2a4578a1, 0xab9f25ee, 0xe9d0e624, 0x2399226c, 0x6ba8c17d, 0x7a27f5a5, 0x276956e3,
    0xe4ac1827, 0x20e528c4, 0xc3f7a4f0, 0x1aabeb53, 0x546f211d, 0x1aaa692d, 0x2a4a78a1, 0xab9225ee};
// A number that this process doesn't use. The user service only passes it on to callers who ask for
// it.
inline constexpr SlotIds kUserNeighbourhood = {
    0xab9d90ef, 0xe9d25325, 0x239f976d, 0x6bae747c, 0x7a2540a4, 0x276be3e2, 0xe4a2ad26, 0x20eb9dc5,
    0xc3f511f1, 0x1aa95e52, 0x5469941c, 0x1aacdc2c, 0x2a48cda0, 0xab9090ef, 0xe9dd5325, 0x2392976d};

// The number with which the companion device in each slot may wake the console. 0 means that the
// slot is empty.
inline constexpr SlotIds kCompanionCredential = {
    0x666d2fc4, 0x857fa3f0, 0x5c23ec53, 0x12e7261d, 0x5c226e2d, 0x6cc27fa1, 0xed1a22ee, 0xaf5be124,
    0x6514256c, 0x2d27c67d, 0x3caaf2a5, 0x61e251e3, 0xa2291f27, 0x66622fc4, 0x8572a3f0, 0x5c30ec53};
// The id of the user for whom the companion device wakes the console.
inline constexpr SlotIds kCompanionUserId = {
    0x3ca0f1a5, 0x61ec52e3, 0xa2271c27, 0x66682cc4, 0x8578a0f0, 0x5c26ef53, 0x12e4251d, 0x5c2f6d2d,
    0x6ccd7ca1, 0xed1721ee, 0xaf58e224, 0x6511266c, 0x2d20c57d, 0x3caff1a5, 0x61e152e3, 0xa2341c27};
// The hardware address of the companion device, its 6 bytes in the order in which they are sent.
inline constexpr SlotIds kCompanionAddress = {
    0x43ec2fc4, 0xa0fca3f0, 0x79a2ec53, 0x3760261d, 0x79a36e2d, 0x49417fa1, 0xc89b22ee, 0x8ad4e124,
    0x4095256c, 0x08a4c67d, 0x192bf2a5, 0x446551e3, 0x87a81f27, 0x43e12fc4, 0xa0f3a3f0, 0x79afec53};

}  // namespace setting

// All settings of setting_rows.inc. lab/settings_writer.h makes settings files with this list.
// Network control looks up the name of a setting that it refuses, and prints it.
inline constexpr Setting kSettings[] = {
#define X(name, id, type, size) {#name, id, SettingType::type, size},
#include "system/regmgr/setting_rows.inc"
#undef X
};

// What is known about a setting that has a value in each slot.
struct SlotSetting {
  const char* name;
  const setting::SlotIds& ids;
  SettingType type;
  uint16_t size;
};

// All settings that have a value in each slot.
inline constexpr SlotSetting kSlotSettings[] = {
    {"UserId", setting::kUserId, SettingType::kInteger, 4},
    {"UserName", setting::kUserName, SettingType::kText, 17},
    {"UserAccountId", setting::kUserAccountId, SettingType::kBinary, 8},
    {"UserNeighbourhood", setting::kUserNeighbourhood, SettingType::kInteger, 4},
    {"CompanionCredential", setting::kCompanionCredential, SettingType::kInteger, 4},
    {"CompanionUserId", setting::kCompanionUserId, SettingType::kInteger, 4},
    {"CompanionAddress", setting::kCompanionAddress, SettingType::kBinary, 6},
};
