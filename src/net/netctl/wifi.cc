// Finding and joining an access point.

#include <algorithm>
#include <cstring>

#include "base/text.h"
#include "net/config/wlan_control.h"
#include "net/netctl/context.h"
#include "net/netctl/settings.h"
#include "platform/net/device_control.h"

namespace net::ctl {
namespace {

using platform::WifiCredentials;
using platform::WifiDescription;
using platform::WifiJoinRequest;
using platform::WifiName;

constexpr int kAossScans = 3;
constexpr int kJoinAttempts = 4;
constexpr int32_t kNetworkNotFound = base::ErrorCode(platform::kNetworkNotFound);
constexpr int32_t kWrongKey = base::ErrorCode(platform::kWrongKey);

// Finds the first access point of a scan that an AOSS entry names, after passing over `skip` such
// access points. If several entries name it, the one with the best security is used.
int32_t _kro_net_ctl_get_aoss_ap(ScanResults results, int skip, KroNetCtlConnectConf* conf) {
  while (const auto found = results.Next()) {
    if (found->network.kind != WifiDescription::kAccessPoint) continue;
    for (size_t i = std::size(conf->aoss); i-- > 0;) {
      const WifiName name = WifiName::Of(base::FieldText(conf->aoss[i].ssid));
      if (name.size == 0 || name.text() != found->network.name.text()) continue;
      if (skip-- > 0) break;
      base::CopyTerminated(conf->ssid, name.text());
      conf->security = kAossSecurity[i];
      base::CopyTerminated(conf->key, base::FieldText(conf->aoss[i].key));
      return 0;
    }
  }
  return KRO_NET_CTL_ERROR_NO_AOSS_ACCESS_POINT;
}

// Adds the caller's information elements to a request. A block of 1,024 bytes is left out, because
// a join takes only up to 1,023.
void AddElements(WifiJoinRequest& request, const std::array<ElementBlock, 2>& blocks) {
  uint8_t* end = request.elements;
  for (size_t i = 0; i < blocks.size(); ++i) {
    const std::span<const uint8_t> bytes = blocks[i].bytes();
    if (bytes.empty() || bytes.size() == platform::kMostWifiElements) continue;
    request.blocks |= 1u << i;
    request.block_sizes[i] = static_cast<uint32_t>(bytes.size());
    end = std::ranges::copy(bytes, end).out;
  }
}

int32_t Join(const WifiJoinRequest& request, WifiDescription* joined) {
  uint8_t buffer[sizeof request];
  const uint8_t* answer = nullptr;
  const int32_t result =
      kroNetConfigWlanInfraScanJoin(KRO_NET_IF_WLAN0, &request, buffer, sizeof buffer, &answer);
  if (result < 0) return result;
  memcpy(joined, answer, sizeof *joined);
  return 0;
}

// A WEP network doesn't announce which kind of authentication it wants. If it refuses the first
// kind, this function therefore tries the other.
int32_t JoinByEitherAuthentication(WifiJoinRequest request, WifiDescription* joined) {
  const int32_t result = Join(request, joined);
  if (result != kWrongKey || request.credentials.security != WifiCredentials::kWep) return result;
  request.credentials.authentication = WifiCredentials::kSharedKey;
  return Join(request, joined);
}

}  // namespace

int32_t _kro_net_ctl_scan(KroNetCtlContext& context, bool for_all) {
  if (!context.enabled()) return KRO_NET_CTL_ERROR_NETWORK_DISABLED;
  const platform::WifiScanRequest request = context.scanner.Begin(for_all);
  const bool is_up = context.connection().interface == KRO_NET_IF_WLAN0;
  int32_t result = is_up ? 0 : context.interfaces().BringUp(KRO_NET_IF_WLAN0);
  if (result == 0) result = context.scanner.Run(request);
  if (!is_up) context.interfaces().BringDown(KRO_NET_IF_WLAN0);
  context.scanner.End();
  return result;
}

int32_t ChooseAossAccessPoint(KroNetCtlContext& context) {
  KroNetCtlConnectConf conf = context.connection().conf;
  const auto choose = [&](ScanResults results) {
    return _kro_net_ctl_get_aoss_ap(results, context.aoss_networks_to_skip, &conf);
  };
  for (int scan = 0; scan < kAossScans; ++scan) {
    if (const int32_t result = _kro_net_ctl_scan(context, /*for_all=*/true)) return result;
    if (context.scanner.Read(ScanKind::kAll, choose) == 0) {
      context.Update([&](Connection& connection) { connection.conf = conf; });
      return 0;
    }
    context.aoss_networks_to_skip = 0;  // the next scan begins with the first one again
  }
  return KRO_NET_CTL_ERROR_NO_AOSS_ACCESS_POINT;
}

int32_t JoinAccessPoint(KroNetCtlContext& context) {
  const KroNetCtlConnectConf conf = context.connection().conf;
  WifiJoinRequest request = {};
  int32_t result =
      MakeCredentials(conf.security, base::FieldText(conf.key), kKeyErrors, &request.credentials);
  if (result != 0) return result;
  request.name = WifiName::Of(base::FieldText(conf.ssid));
  request.option = conf.join_option;
  AddElements(request, context.join_elements());

  WifiDescription joined = {};
  for (int attempt = 0; attempt < kJoinAttempts; ++attempt) {
    // An earlier loss of the link must not be mistaken for a loss of the link that this join
    // creates.
    context.interfaces().Discard();
    result = JoinByEitherAuthentication(request, &joined);
    if (result != kNetworkNotFound) break;
    if (context.Take(kStopRequest)) return KRO_NET_CTL_ERROR_INTERRUPTED;
  }
  if (result != 0) {
    // A network whose link is lost may be back for the next connection.
    const bool link_lost = context.lost_link_error != 0;
    if (UsesAoss(conf) && !link_lost) ++context.aoss_networks_to_skip;
    return result;
  }
  context.aoss_networks_to_skip = 0;
  context.Update([&](Connection& connection) { connection.access_point = joined; });
  return 0;
}

}  // namespace net::ctl
