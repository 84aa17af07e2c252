// The plain records in which the push client hands packets to its callbacks.
#pragma once

#include <cstdint>

#include "yn/ynext/util/ids.h"

constexpr uint32_t KRO_YN_PUSH_DATA_TYPE_MAX_LENGTH = 64;

struct KroYnPushAddress {
  uint64_t accountId;
  KroYnOnlineId onlineId;
  int32_t platform;  // a KroYnPlatformType
};

struct KroYnPushAddressYnId {
  uint64_t accountId;
  KroYnId id;
};

struct KroYnPushDataType {
  char data[KRO_YN_PUSH_DATA_TYPE_MAX_LENGTH + 1];
};

// What a query packet asks or answers. NONE also stands for a type that this client doesn't know.
enum KroYnPushQueryType : int32_t {
  KRO_YN_PUSH_QUERY_TYPE_NONE,
  KRO_YN_PUSH_QUERY_TYPE_GET,
  KRO_YN_PUSH_QUERY_TYPE_SET,
  KRO_YN_PUSH_QUERY_TYPE_RESULT,
  KRO_YN_PUSH_QUERY_TYPE_ERROR,
};

// Who has caused the error that a packet reports. NONE also stands for a source that this client
// doesn't know.
enum KroYnPushErrorSource : int32_t {
  KRO_YN_PUSH_ERROR_SOURCE_NONE,
  KRO_YN_PUSH_ERROR_SOURCE_CLIENT,
  KRO_YN_PUSH_ERROR_SOURCE_SERVER,
};

enum KroYnPushUserStatus : int32_t {
  KRO_YN_PUSH_USER_STATUS_ACTIVE,
  KRO_YN_PUSH_USER_STATUS_SLEEP,
};
