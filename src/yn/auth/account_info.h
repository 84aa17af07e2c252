// What the online service knows about an account. The main system keeps these records in files, so
// no field may move.
#pragma once

#include <cstddef>
#include <cstdint>

#include "yn/ynext/util/ids.h"

// Another id of an account, which the server assigns as a text.
struct KroYnMAccountId {
  char text[65];
};

// A country, as two lower-case letters.
struct KroYnCountryCode {
  char text[4];
};

// A language, as at most five characters.
struct KroYnLanguageCode {
  char text[16];
};

struct KroYnDate {
  uint16_t year;
  uint8_t month;
  uint8_t day;
};

// What never changes in an account.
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

// What can change in an account.
struct KroYnVariableAccountInfo {
  KroYnLanguageCode language;
  uint8_t age;
  uint8_t reserved[64];
};
static_assert(sizeof(KroYnVariableAccountInfo) == 81);

// What the account's user is not allowed to do. Each field is 1 or 0.
struct KroYnParentalControlInfo {
  uint8_t content_restriction;
  uint8_t chat_restriction;
  uint8_t ugc_restriction;  // for content that other users have made
};
static_assert(sizeof(KroYnParentalControlInfo) == 3);
