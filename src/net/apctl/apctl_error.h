// Access-point control's result codes. Codes of lower layers are passed on unchanged.
#pragma once

#include <cstdint>

#include "base/result.h"

constexpr int32_t KRO_NET_APCTL_ERROR_NOT_INITIALIZED = base::ErrorCode(0x80412981);
constexpr int32_t KRO_NET_APCTL_ERROR_INITIALIZED = base::ErrorCode(0x80412982);
constexpr int32_t KRO_NET_APCTL_ERROR_NULL = base::ErrorCode(0x80412983);
constexpr int32_t KRO_NET_APCTL_ERROR_CALLBACKS_FULL = base::ErrorCode(0x80412984);
constexpr int32_t KRO_NET_APCTL_ERROR_CALLBACK_ID = base::ErrorCode(0x80412985);
constexpr int32_t KRO_NET_APCTL_ERROR_BUSY = base::ErrorCode(0x80412986);
constexpr int32_t KRO_NET_APCTL_ERROR_SECURITY = base::ErrorCode(0x80412987);
constexpr int32_t KRO_NET_APCTL_ERROR_KEY_LENGTH = base::ErrorCode(0x80412988);
constexpr int32_t KRO_NET_APCTL_ERROR_EMPTY_SSID = base::ErrorCode(0x8041298b);
constexpr int32_t KRO_NET_APCTL_ERROR_DISABLED = base::ErrorCode(0x8041298e);
constexpr int32_t KRO_NET_APCTL_ERROR_NOT_STARTED = base::ErrorCode(0x8041298f);
constexpr int32_t KRO_NET_APCTL_ERROR_DRIVER_FAILURE = base::ErrorCode(0x80412992);
// This is a code of network control, which access-point control uses too.
constexpr int32_t KRO_NET_APCTL_ERROR_KEY_CHARACTER = base::ErrorCode(0x80412193);
