// Finds out for which user a companion device may wake the console. The main system registers the
// devices in 16 slots of the settings. An unused slot holds zeros, which match no device.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "net/libnet/address.h"

namespace device_discovery {

// For credentials of type "R", which are decimal numbers, perhaps with a sign. Returns the user of
// the first slot that has this number. Blanks before it and any text after it are ignored.
std::optional<int32_t> UserByNumber(std::string_view credential);

// For credentials of type "C", which are account ids. Returns the user who has this mAccountId. The
// caller must also check that the device is paired.
std::optional<int32_t> UserByAccount(std::string_view credential);

// Returns whether one of the slots has this hardware address.
bool IsPaired(const KroNetEtherAddr& device);

}  // namespace device_discovery
