// The hosts, secrets and keys of device.conf. None has a default: where its line is missing or
// malformed the answer is nothing, the log says so once, and the caller fails before it sends
// anything. Safe from any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform {

// What "{env}" and "{region}" stand for.
struct HostPlaces {
  std::string_view env = {};
  std::string_view region = {};
};

// A "*_host": a name, which may end in ":port". In lower case.
std::optional<std::string> DeployedHost(std::string_view name, const HostPlaces& places = {});

// A "*_secret" or any other text. It lives as long as the process.
std::optional<std::string_view> DeployedText(std::string_view name);

// A "*_key": two hexadecimal digits for each byte of `key`.
bool DeployedKey(std::string_view name, std::span<uint8_t> key);

}  // namespace platform
