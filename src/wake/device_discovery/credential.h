// For whom a companion device may wake the console. The main system registers companions in 16
// slots of the settings; an unused slot holds zeros, which match nothing.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "net/libnet/address.h"

namespace device_discovery {

// Type "R": the user of the first slot that has this decimal number. Blanks and a sign may precede
// it, and anything may follow.
std::optional<int32_t> UserByNumber(std::string_view credential);

// Type "C": the user who has this mAccountId. It also needs a paired device.
std::optional<int32_t> UserByAccount(std::string_view credential);

// Whether the hardware address is in any slot.
bool IsPaired(const KroNetEtherAddr& device);

}  // namespace device_discovery
