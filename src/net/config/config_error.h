// The result codes of the kroNetConfig calls.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace net::config {

// The socket layer is not started.
constexpr int32_t kNoSocket = base::ErrorCode(0x80411301);
constexpr int32_t kUpFailed = base::ErrorCode(0x80411302);
constexpr int32_t kDownFailed = base::ErrorCode(0x80411303);
constexpr int32_t kSetMtuFailed = base::ErrorCode(0x80411305);
constexpr int32_t kSetAddressFailed = base::ErrorCode(0x80411307);
constexpr int32_t kDeleteAddressFailed = base::ErrorCode(0x80411308);
constexpr int32_t kRouteFailed = base::ErrorCode(0x80411309);
constexpr int32_t kNoDefaultRoute = base::ErrorCode(0x8041130c);
// A request to a driver was wrong, and didn't reach the driver.
constexpr int32_t kBadDeviceRequest = base::ErrorCode(0x8041130e);
constexpr int32_t kArpNoInterface = base::ErrorCode(0x8041130f);
constexpr int32_t kArpNotNeighbor = base::ErrorCode(0x80411310);
constexpr int32_t kArpFailed = base::ErrorCode(0x80411311);
constexpr int32_t kNoRouteList = base::ErrorCode(0x80411314);

}  // namespace net::config
