// Result codes of the DHCP client and server. Failures of the socket layer and of the interface's
// configuration are passed on unchanged.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace net::dhcp {

// Another host has the offered address. The code comes with KRO_NET_DHCP_EVENT_ERROR.
constexpr int32_t kAddressInUse = base::ErrorCode(0x80411503);
// No server has extended the lease in time, or one has refused to. The code comes with
// KRO_NET_DHCP_EVENT_ERROR.
constexpr int32_t kLeaseLost = base::ErrorCode(0x80411504);

constexpr int32_t kInvalidArgument = base::ErrorCode(0x80411506);
constexpr int32_t kHostNameTooLong = base::ErrorCode(0x80411508);
constexpr int32_t kNoMemory = base::ErrorCode(0x80411509);
constexpr int32_t kNotRunning = base::ErrorCode(0x8041150a);
// The client or server is running, but not on this interface.
constexpr int32_t kOtherInterface = base::ErrorCode(0x8041150b);
constexpr int32_t kAlreadyRunning = base::ErrorCode(0x8041150c);
constexpr int32_t kVendorClassTooLong = base::ErrorCode(0x8041150d);

// The DHCP server couldn't be started, for any reason.
constexpr int32_t kServerNotStarted = -1;

}  // namespace net::dhcp
