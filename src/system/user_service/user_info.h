// What the user service knows about one user, and functions that read and change it by item number.
// They do the work of kroUserServiceGetUserInfoString and its neighbours in user_service.h once the
// user has been found, and return the same results.
#pragma once

#include <cstdint>
#include <span>

#include "system/user_service/user_service.h"

// All items of a user. An item whose meaning isn't known here is named after its number. An array
// holds several such items with successive numbers: items_514 holds 514, 515 and 516.
struct KroUserServiceUserInfo {
  int32_t user_id;
  char user_name[17];
  int32_t auto_login_enabled;
  uint32_t item_3;
  uint32_t item_4;
  int32_t item_512;
  int32_t item_513;
  int32_t items_514[3];
  uint32_t item_5;
  int32_t items_768[23];
  int32_t items_1024[4];
  int32_t items_1280[5];
  char passcode[16];
  int32_t neighbourhood;
  int32_t item_259;
  int32_t item_6;
  char account_remarks[32];
  uint32_t item_8;
  uint32_t item_9;
  int32_t item_517;
  uint64_t account_id;
  char login_id[65];
  int32_t items_1536[6];
  char item_1542[32];
  int32_t items_1543[3];
  char item_1546[41];
  char item_1547[41];
  int32_t item_1548;
};

int32_t GetText(const KroUserServiceUserInfo& user, KroUserServiceInfoType type,
                std::span<char> buffer);
int32_t SetText(KroUserServiceUserInfo& user, KroUserServiceInfoType type, const char* text);
int32_t GetInt32(const KroUserServiceUserInfo& user, KroUserServiceInfoType type, int32_t* value);
int32_t SetInt32(KroUserServiceUserInfo& user, KroUserServiceInfoType type, int32_t value);
// Reads an item that is a 64-bit number, or a 32-bit one that callers get as 64 bits.
int32_t GetUInt64(const KroUserServiceUserInfo& user, KroUserServiceInfoType type, uint64_t* value);
int32_t SetUInt64(KroUserServiceUserInfo& user, KroUserServiceInfoType type, uint64_t value);
