// The records that cross the account manager's interface, besides the ids and tokens of the
// platform library.
#pragma once

#include <cstdint>

#include "yn/ynext/util/ids.h"

enum KroYnSigninState : int32_t {
  KRO_YN_SIGNIN_STATE_UNKNOWN = 0,
  KRO_YN_SIGNIN_STATE_NOT_SIGNED_UP = 1,
  KRO_YN_SIGNIN_STATE_SIGNED_OUT = 2,
  KRO_YN_SIGNIN_STATE_SIGNED_IN = 3,
};

// A user's sign-in state, which also shows whether a signed-in user is logged in at the console.
// While the main processor sleeps nobody is logged in.
enum KroYnActiveSigninState : int32_t {
  KRO_YN_ACTIVE_SIGNIN_STATE_UNKNOWN = 0,
  KRO_YN_ACTIVE_SIGNIN_STATE_NOT_SIGNED_UP = 1,
  KRO_YN_ACTIVE_SIGNIN_STATE_SIGNED_OUT = 2,
  KRO_YN_ACTIVE_SIGNIN_STATE_ACTIVE = 3,
  KRO_YN_ACTIVE_SIGNIN_STATE_BACKGROUND = 4,
};

// A user passes a filter when any of its bits accepts them.
enum KroYnManagerUserFilter : int32_t {
  KRO_YN_MANAGER_FILTER_ACTIVE = 0x01,
  KRO_YN_MANAGER_FILTER_BACKGROUND = 0x02,
  KRO_YN_MANAGER_FILTER_SIGNED_IN = 0x03,
  KRO_YN_MANAGER_FILTER_SIGNED_OUT = 0x04,
  KRO_YN_MANAGER_FILTER_NOT_SIGNED_UP = 0x08,
  KRO_YN_MANAGER_FILTER_LOGGED_IN = 0x10,
};

struct KroYnManagerUserInfo {
  KroYnId yn_id;
  uint64_t account_id;
  KroYnActiveSigninState state;
  int32_t user_id;
  int32_t logged_in;
};
static_assert(sizeof(KroYnManagerUserInfo) == 64);

// The name of a service environment: "yn", "rc".
struct KroYnManagerYnEnv {
  char name[17];
  uint8_t reserved[7];
};
static_assert(sizeof(KroYnManagerYnEnv) == 24);

// The error that the server reported in the last exchange of a request.
struct KroYnManagerServerError {
  int32_t is_error;
  int32_t http_status;
  int32_t code;
  char description[129];
  char name[33];
};

enum KroYnManagerSystemUpdateLevel : int32_t {
  KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_SIGNIN = 2,
  KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_TITLE = 3,
  KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_NONE = 6,
};

// What the answer to a request shows about the access token in it.
enum KroYnManagerTokenVerdict : int32_t {
  KRO_YN_MANAGER_TOKEN_ACCEPTED = 0,
  KRO_YN_MANAGER_TOKEN_REFUSED = 1,
  KRO_YN_MANAGER_TOKEN_SUSPECTED = 2,  // the request was refused, perhaps because of the token
};

// An e-mail address.
struct KroYnLoginId {
  char text[65];
  uint8_t reserved[3];
};
static_assert(sizeof(KroYnLoginId) == 68);

struct KroYnPassword {
  char text[129];
};

struct KroYnBindingSessionId {
  char text[65];
};

struct KroYnQrCodeSession {
  char text[65];
};

struct KroYnTitleId {
  char text[13];
  uint8_t reserved[3];
};
static_assert(sizeof(KroYnTitleId) == 16);

struct KroYnTitleToken {
  char text[1025];
};

struct KroYnAgeRestriction {
  uint8_t bytes[8];
};

// The longest ticket, in bytes.
constexpr uint32_t KRO_YN_MANAGER_TICKET_CAPACITY = 1536;
