#include "net/pppoe/pppoe_client.h"

#include "net/config/route_config.h"
#include "net/libnet/guard.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/pppoe/pppoe_error.h"

namespace net {
namespace {

using platform::PppoeStatus;

constexpr int32_t kLookInterval = 1'000'000;  // microseconds
// How much room PPPoE leaves in an Ethernet frame. The system chooses this MTU by itself.
constexpr int32_t kDefaultMtu = 1492;

int32_t ErrorOfTag(PppoeStatus::ErrorTag tag) {
  switch (tag) {
    case PppoeStatus::kServiceNameError:
      return kPppoeServiceNameError;
    case PppoeStatus::kSystemError:
      return kPppoeSystemError;
    case PppoeStatus::kGenericError:
      return kPppoeGenericError;
    default:
      return kPppoeLinkFailed;
  }
}

int32_t ErrorOfDiscovery(const PppoeStatus& status) {
  switch (status.discovery_state) {
    case PppoeStatus::kSearching:
      return kPppoeNoOffer;
    case PppoeStatus::kAsking:
      return kPppoeNoSession;
    case PppoeStatus::kOfferError:
    case PppoeStatus::kRefused:
      return ErrorOfTag(status.error_tag);
    default:
      return kPppoeLinkFailed;
  }
}

// Returns why a connection has ended by itself. This is never 0, because those who wait for the
// connection learn of its end only through an error.
int32_t ErrorOf(const PppoeStatus& status) {
  switch (status.link_status) {
    case PppoeStatus::kNoAgreement:
      return kPppoeNoAgreement;
    case PppoeStatus::kLoginRefused:
      return kPppoeLoginRefused;
    case PppoeStatus::kLost:
      return kPppoeLinkLost;
    default:
      return ErrorOfDiscovery(status);
  }
}

}  // namespace

PppoeClient::PppoeClient(int32_t ether_interface, const KroNetPppoeParam& parameter,
                         KroNetPppoeCallback callback, void* argument)
    : ether_interface_(ether_interface),
      parameter_(parameter),
      callback_(callback),
      argument_(argument),
      entry_{[](void* client) { static_cast<PppoeClient*>(client)->Run(); }, this} {
  parameter_.userName[sizeof parameter_.userName - 1] = '\0';
  parameter_.password[sizeof parameter_.password - 1] = '\0';
}

int32_t PppoeClient::Start() {
  const int32_t result = kroNetThreadCreate(&thread_, &entry_, "KroNetPppoe");
  if (result < 0) return result;
  // The client's thread makes the connection, because a connection ends with the thread that has
  // made it.
  dialled_.Wait(nullptr);
  if (dial_result_ < 0) kroNetThreadJoin(thread_);
  return dial_result_;
}

void PppoeClient::Stop() {
  stop_requested_.Signal(1);
  kroNetThreadJoin(thread_);
}

void PppoeClient::Run() {
  dial_result_ = Dial();
  dialled_.Signal(1);
  if (dial_result_ < 0) return;

  const int32_t error = Watch();
  if (error < 0) Report(KRO_NET_PPPOE_EVENT_ERROR, error);
  TearDown();
  Report(KRO_NET_PPPOE_EVENT_ENDED, error);
}

int32_t PppoeClient::Dial() {
  const platform::PppoeSettings settings = {
      .lower_name = kroNetGetIfName(ether_interface_),
      .user = parameter_.userName,
      .password = parameter_.password,
      .mtu = parameter_.mtu > 0 && parameter_.mtu < kDefaultMtu ? parameter_.mtu : 0,
      .ask_for_dns = !has_own_dns()};
  const int32_t result = AskPlatform([&] { return platform::StartPppoe(settings); });
  return result < 0 ? kPppoeNoInterface : 0;
}

int32_t PppoeClient::Watch() {
  for (;;) {
    PppoeStatus status;
    if (AskPlatform([&] { return platform::GetPppoeStatus(&status); }) < 0) return kPppoeLinkFailed;
    if (status.phase == PppoeStatus::kEnded) return ErrorOf(status);
    if (status.phase == PppoeStatus::kConnected && address_ == 0) {
      const int32_t result = Configure(status);
      if (result < 0) return result;
      Report(KRO_NET_PPPOE_EVENT_CONNECTED, 0);
    }
    int32_t timeout = kLookInterval;
    if (stop_requested_.Wait(&timeout) != 0) return 0;
  }
}

int32_t PppoeClient::Configure(const PppoeStatus& status) {
  address_ = status.address;
  int32_t result = kroNetConfigSetDefaultRoute(&status.peer);
  if (result < 0) return result;
  const KroNetInAddr* const servers = has_own_dns() ? parameter_.dnsServers : status.dns_servers;
  const KroNetDnsInfo dns = {{servers[0], servers[1]}};
  result = kroNetSetDnsInfoToKernel(&dns, 0);
  // This fails if another interface has the route already: that of the console's own access point.
  kroNetConfigAddMRoute(&address_);
  return result;
}

// The interface's address and routes disappear with it. A call that fails here had nothing to
// remove.
void PppoeClient::TearDown() {
  platform::StopPppoe();
  kroNetConfigDelDefaultRoute();
  const KroNetDnsInfo none = {};
  kroNetSetDnsInfoToKernel(&none, 0);
}

void PppoeClient::Report(KroNetPppoeEvent event, int32_t code) const {
  if (callback_ != nullptr) callback_(argument_, event, code);
}

}  // namespace net
