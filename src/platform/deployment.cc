#include "platform/deployment.h"

#include <algorithm>
#include <set>

#include "base/hex.h"
#include "base/mutex.h"
#include "base/no_destructor.h"
#include "base/number.h"
#include "base/percent.h"
#include "platform/device.h"
#include "platform/log.h"

namespace platform {
namespace {

// Logs once that a line of device.conf is missing or malformed. Never logs its value, which may be
// a secret.
void Complain(std::string_view name, const char* what) {
  static base::Mutex mutex;
  static base::NoDestructor<std::set<std::string>> told;
  base::Lock hold(mutex);
  const auto [entry, is_new] = told->emplace(name);
  if (is_new) Log("[device.conf] %s is %s\n", entry->c_str(), what);
}

void Replace(std::string& text, std::string_view place, std::string_view value) {
  for (size_t at = 0; (at = text.find(place, at)) != text.npos; at += value.size()) {
    text.replace(at, place.size(), value);
  }
}

// Returns whether `host` is a host name or address, with or without a port. Nothing else may get
// into a URL, whatever the settings put into the places of the name.
bool IsHost(std::string_view host) {
  const size_t colon = host.find(':');
  const std::string_view name = host.substr(0, colon);
  return !name.empty() && std::ranges::all_of(name, base::IsUnreserved) &&
         (colon == host.npos || base::ParseNumber<uint16_t>(host.substr(colon + 1)));
}

}  // namespace

std::optional<std::string_view> DeployedText(std::string_view name) {
  const std::string_view text = DeviceSetting(name);
  if (!text.empty()) return text;
  Complain(name, "missing");
  return std::nullopt;
}

std::optional<std::string> DeployedHost(std::string_view name, const HostPlaces& places) {
  const auto pattern = DeployedText(name);
  if (!pattern) return std::nullopt;
  std::string host(*pattern);
  Replace(host, "{env}", places.env);
  Replace(host, "{region}", places.region);
  if (!IsHost(host)) {
    Complain(name, "malformed");
    return std::nullopt;
  }
  for (char& c : host) {
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  }
  return host;
}

std::optional<std::string_view> DeployedSecret(std::string_view name) {
  constexpr size_t kSize = 16;
  const auto secret = DeployedText(name);
  if (!secret || secret->size() == kSize) return secret;
  Complain(name, "malformed");
  return std::nullopt;
}

bool DeployedKey(std::string_view name, std::span<uint8_t> key) {
  const auto digits = DeployedText(name);
  if (!digits) return false;
  if (base::FromHex(*digits, key)) return true;
  Complain(name, "malformed");
  return false;
}

int32_t DeployedNumber(std::string_view name) {
  const auto number = base::ParseNumber<int32_t>(DeviceSetting(name, "0"));
  if (!number) Complain(name, "malformed");
  return number.value_or(0);
}

}  // namespace platform
