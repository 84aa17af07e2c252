// Network control's result codes. Codes of lower layers are passed on unchanged. A code that is
// named after a setting, such as KRO_NET_CTL_ERROR_MTU, means that this setting is wrong.
#pragma once

#include <cstdint>

#include "base/result.h"

constexpr int32_t KRO_NET_CTL_ERROR_CLIENT_EXISTS = base::ErrorCode(0x80412103);
constexpr int32_t KRO_NET_CTL_ERROR_NO_SUCH_CLIENT = base::ErrorCode(0x80412104);
constexpr int32_t KRO_NET_CTL_ERROR_INFO_CODE = base::ErrorCode(0x80412106);
constexpr int32_t KRO_NET_CTL_ERROR_NOT_CONNECTED = base::ErrorCode(0x80412108);
constexpr int32_t KRO_NET_CTL_ERROR_NOT_AVAILABLE = base::ErrorCode(0x80412109);
constexpr int32_t KRO_NET_CTL_ERROR_NETWORK_DISABLED = base::ErrorCode(0x8041210d);
constexpr int32_t KRO_NET_CTL_ERROR_DISCONNECTED_ON_REQUEST = base::ErrorCode(0x8041210e);
constexpr int32_t KRO_NET_CTL_ERROR_ETHERNET_UNPLUGGED = base::ErrorCode(0x80412115);
constexpr int32_t KRO_NET_CTL_ERROR_WIFI_LINK_LOST = base::ErrorCode(0x80412116);
constexpr int32_t KRO_NET_CTL_ERROR_WIFI_DROPPED = base::ErrorCode(0x80412117);

constexpr int32_t KRO_NET_CTL_ERROR_NOT_INITIALIZED = base::ErrorCode(0x80412181);
constexpr int32_t KRO_NET_CTL_ERROR_INITIALIZED = base::ErrorCode(0x80412182);
constexpr int32_t KRO_NET_CTL_ERROR_NULL = base::ErrorCode(0x80412184);
constexpr int32_t KRO_NET_CTL_ERROR_CALLBACKS_FULL = base::ErrorCode(0x80412185);
constexpr int32_t KRO_NET_CTL_ERROR_CALLBACK_ID = base::ErrorCode(0x80412186);
constexpr int32_t KRO_NET_CTL_ERROR_BUSY = base::ErrorCode(0x80412187);

constexpr int32_t KRO_NET_CTL_ERROR_DEVICE = base::ErrorCode(0x80412188);
constexpr int32_t KRO_NET_CTL_ERROR_MTU = base::ErrorCode(0x80412189);
constexpr int32_t KRO_NET_CTL_ERROR_SECURITY = base::ErrorCode(0x8041218a);
constexpr int32_t KRO_NET_CTL_ERROR_KEY_LENGTH = base::ErrorCode(0x8041218b);
constexpr int32_t KRO_NET_CTL_ERROR_IP_METHOD = base::ErrorCode(0x8041218c);
constexpr int32_t KRO_NET_CTL_ERROR_DNS_MODE = base::ErrorCode(0x8041218d);
constexpr int32_t KRO_NET_CTL_ERROR_PROXY_FLAG = base::ErrorCode(0x8041218e);
constexpr int32_t KRO_NET_CTL_ERROR_ADDRESS = base::ErrorCode(0x8041218f);
constexpr int32_t KRO_NET_CTL_ERROR_EMPTY_SSID = base::ErrorCode(0x80412190);
constexpr int32_t KRO_NET_CTL_ERROR_KEY_CHARACTER = base::ErrorCode(0x80412193);

constexpr int32_t KRO_NET_CTL_ERROR_TOO_MANY_SSIDS = base::ErrorCode(0x80412191);
constexpr int32_t KRO_NET_CTL_ERROR_NO_AOSS_ACCESS_POINT = base::ErrorCode(0x80412197);
constexpr int32_t KRO_NET_CTL_ERROR_SCAN_RUNNING = base::ErrorCode(0x80412199);
constexpr int32_t KRO_NET_CTL_ERROR_BSSID_NOT_FOUND = base::ErrorCode(0x8041219d);
constexpr int32_t KRO_NET_CTL_ERROR_SCAN_PARAM_SIZE = base::ErrorCode(0x8041219e);
constexpr int32_t KRO_NET_CTL_ERROR_SSID_NOT_FOUND = base::ErrorCode(0x8041219f);

// A disconnect request has ended a step of the set-up. No caller ever sees this code.
constexpr int32_t KRO_NET_CTL_ERROR_INTERRUPTED = base::ErrorCode(0x804121a0);
// The cable was pulled and plugged in again, so that it may lead to another network now.
constexpr int32_t KRO_NET_CTL_ERROR_ETHERNET_REPLUGGED = base::ErrorCode(0x804121a4);
