// What the online service knows of an account. The main system keeps these records in files, so
// every field has its place.
#pragma once

#include <cstddef>
#include <cstdint>

#include "yn/ynext/util/ids.h"

struct KroYnMAccountId {
  char text[65];
};

// Two lower-case letters.
struct KroYnCountryCode {
  char text[4];
};

// At most five characters.
struct KroYnLanguageCode {
  char text[16];
};

struct KroYnDate {
  uint16_t year;
  uint8_t month;
  uint8_t day;
};

struct KroYnFixedAccountInfo {
  uint64_t account_id;  // 0: none
  KroYnMAccountId m_account_id;
  KroYnId yn_id;
  KroYnCountryCode country;
  uint8_t reserved1;
  KroYnDate date_of_birth;
  uint8_t is_sub_account;
  uint8_t reserved2;
};
static_assert(sizeof(KroYnFixedAccountInfo) == 120);
static_assert(offsetof(KroYnFixedAccountInfo, yn_id) == 73);
static_assert(offsetof(KroYnFixedAccountInfo, date_of_birth) == 114);

struct KroYnVariableAccountInfo {
  KroYnLanguageCode language;
  uint8_t age;
  uint8_t reserved[64];
};
static_assert(sizeof(KroYnVariableAccountInfo) == 81);

// Each is 1 or 0.
struct KroYnParentalControlInfo {
  uint8_t content_restriction;
  uint8_t chat_restriction;
  uint8_t ugc_restriction;  // of what other users have made
};
static_assert(sizeof(KroYnParentalControlInfo) == 3);
