// The hosts, secrets and keys of the device's file device.conf. None of them has a default. If a
// line is missing or malformed, its function returns nothing and the log says so once; the caller
// then fails before it has sent anything. Any thread may call these functions.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform {

// What replaces "{env}" and "{region}" in the name of a host.
struct HostPlaces {
  std::string_view env = {};
  std::string_view region = {};
};

// Returns the host of a line like "auth_host = ...", in lower case. It may end in ":port".
std::optional<std::string> DeployedHost(std::string_view name, const HostPlaces& places = {});

// Returns the text of a line like "service_domain = ...". It lives as long as the process.
std::optional<std::string_view> DeployedText(std::string_view name);

// Returns the 16 characters of a line like "system_client_secret = ...". They live as long as the
// process.
std::optional<std::string_view> DeployedSecret(std::string_view name);

// Fills `key` from a line like "account_file_key = ...", which has two hexadecimal digits for each
// byte. Returns false if the line is missing or has the wrong number of digits.
bool DeployedKey(std::string_view name, std::span<uint8_t> key);

// Returns the number of a line like "clock_shift = 3600". Unlike the others, such a line may be
// missing. Returns 0 if it is missing or malformed.
int32_t DeployedNumber(std::string_view name);

}  // namespace platform
