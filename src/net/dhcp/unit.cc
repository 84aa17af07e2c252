#include "net/dhcp/unit.h"

#include <optional>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "net/dhcp/random_number.h"
#include "net/libnet/thread.h"

namespace net::dhcp {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;
using std::chrono::seconds;

// How many DISCOVERs follow the first one, at intervals of two seconds. The last of them starts
// auto-IP.
constexpr int kQuickDiscoversAtStart = 15;
// How many DISCOVERs follow the first one, at intervals of two seconds, when the client has lost a
// lease and looks for a server again.
constexpr int kQuickDiscoversAfterLoss = 3;
// How many times the client asks, at intervals of two seconds, whether its lease is valid in the
// network that it is in now.
constexpr int kQuickConfirmations = 4;
// The interval between all later DISCOVERs, and between all later questions about the lease.
constexpr auto kSlowDiscoverTime = 20s;
constexpr int kMostRequests = 4;
constexpr auto kArpCheckTime = 500ms;
constexpr auto kRestartPause = 1s;
// How long the client waits for an offer of another server. Some servers take 3 seconds, because
// they first check whether another host has the address.
constexpr auto kOtherOfferTime = 4s;
// The unit waits this long after a RELEASE, so that the message leaves before the address is
// removed.
constexpr int32_t kReleaseMicroseconds = 500'000;

thread_local bool in_callback = false;

// Varies a delay at random, so that consoles that were switched on together don't all send at the
// same time.
milliseconds Around(milliseconds time, milliseconds spread) {
  return time - spread + milliseconds(RandomNumber()) % (2 * spread);
}

milliseconds HalfOf(uint32_t time) { return milliseconds(seconds(time)) / 2; }

bool IsHostAddress(KroNetInAddr address) {
  const bool loopback = (address & Ipv4(255, 0, 0, 0)) == Ipv4(127, 0, 0, 0);
  const bool multicast = (address & Ipv4(240, 0, 0, 0)) == Ipv4(224, 0, 0, 0);
  return address != ipadr_any && address != ipadr_broad && !loopback && !multicast;
}

std::string_view VendorClass(const KroNetDhcpParam& parameters) {
  const std::string_view given = base::FieldText(parameters.vendorClass);
  const bool has_default = (parameters.flags & KRO_NET_DHCP_FLAG_NO_DEFAULT_VENDOR_CLASS) == 0;
  return given.empty() && has_default ? "KX9" : given;
}

}  // namespace

void Listener::Tell(KroNetDhcpEvent event, int32_t code) const {
  if (callback_ == nullptr) return;
  in_callback = true;
  callback_(argument_, event, code);
  in_callback = false;
}

bool Listener::InCallback() { return in_callback; }

Unit::Unit(const InterfaceInfo& interface, const KroNetDhcpParam& parameters, Listener listener,
           const ClientSockets& sockets, TimerList& timers)
    : parameters_(parameters),
      listener_(listener),
      sender_(sockets, interface, base::FieldText(parameters_.hostName), VendorClass(parameters_)),
      setup_(interface.name_index, parameters_),
      autoip_(sender_, timers, [this] { enable_autoip(); }),
      quick_discovers_left_(kQuickDiscoversAtStart),
      state_timer_(timers),
      arp_timer_(timers),
      t1_timer_(timers),
      t2_timer_(timers),
      confirmation_timer_(timers) {}

void Unit::dhcp_init() {
  dhcp_clear();
  if (HasLease()) {
    state_ = KRO_NET_DHCP_STATE_INIT;
    quick_discovers_left_ = kQuickDiscoversAfterLoss;
    listener_.Tell(KRO_NET_DHCP_EVENT_ERROR, kLeaseLost);
  }
  if (state_ == KRO_NET_DHCP_STATE_INIT) sender_.DrawXid();
  // Auto-IP was given up for a lease. That lease is lost, so auto-IP may start again.
  if (autoip_.state() == KRO_NET_DHCP_AUTOIP_GIVEN_UP) autoip_.Stop(KRO_NET_DHCP_AUTOIP_OFF);

  const bool autoip_only = HasFlag(KRO_NET_DHCP_FLAG_AUTOIP_ONLY);
  if (autoip_only || HasFlag(KRO_NET_DHCP_FLAG_AUTOIP_TOO)) autoip_.start_autoip();
  if (!autoip_only) dhcp_discover();
}

// A server that doesn't know the lease may not answer. But it makes an offer to any client that
// looks for a server. From the second time on, this function therefore looks for a server too, and
// treats an offer as a refusal.
void Unit::ConfirmLease(int asked) {
  if (!HasLease()) return;
  state_ = KRO_NET_DHCP_STATE_REBINDING;
  if (asked == 0) {
    listener_.Tell(KRO_NET_DHCP_EVENT_REBINDING);
    sender_.DrawXid();
  }
  sender_.SendConfirmation(lease_);
  if (asked > 0) sender_.SendDiscover(lease_.address);
  const milliseconds delay = asked < kQuickConfirmations ? Around(2s, 500ms) : kSlowDiscoverTime;
  confirmation_timer_.dhcp_timeout(delay, [this, asked] { ConfirmLease(asked + 1); });
}

void Unit::dhclient_stop() {
  if (lease_.server_id != 0 && !HasFlag(KRO_NET_DHCP_FLAG_NO_RELEASE)) {
    sender_.SendRelease(lease_);
    kroNetUsleep(kReleaseMicroseconds);
  }
  setup_.Undo();
  listener_.Tell(KRO_NET_DHCP_EVENT_STOPPED);
}

void Unit::dhcp_recv(const Message& message) {
  if (message.header.operation != Operation::kReply || message.header.xid != sender_.xid()) return;
  switch (state_) {
    case KRO_NET_DHCP_STATE_SELECTING:
      if (message.type == MessageType::kOffer) TakeOffer(message);
      break;
    case KRO_NET_DHCP_STATE_REQUESTING:
      if (arp_timer_.armed()) break;
      if (message.type == MessageType::kAck) CheckAddress(message);
      if (IsRefusal(message)) StartOver();
      break;
    case KRO_NET_DHCP_STATE_RENEWING:
    case KRO_NET_DHCP_STATE_REBINDING:
      if (message.type == MessageType::kAck) Extend(message);
      if (IsRefusal(message)) dhcp_init();
      break;
    case KRO_NET_DHCP_STATE_INIT:
    case KRO_NET_DHCP_STATE_BOUND:
      break;
  }
}

void Unit::arp_recv(const ArpSender& sender) {
  if (sender.hardware_address == sender_.interface().hardware_address) return;
  autoip_.OnAddressSeen(sender.address);
  if (state_ == KRO_NET_DHCP_STATE_REQUESTING && sender.address == offer_.address) {
    sender_.SendDecline(offer_);
    listener_.Tell(KRO_NET_DHCP_EVENT_ERROR, kAddressInUse);
    StartOver();
  }
}

KroNetDhcpInfo Unit::info() const {
  return {.state = state_,
          .leaseTime = lease_.times.end,
          .serverId = kroNetNtohl(lease_.server_id),
          .address = kroNetNtohl(lease_.address),
          .netmask = kroNetNtohl(lease_.settings.netmask)};
}

KroNetDhcpAutoipInfo Unit::autoip_info() const {
  return {.state = autoip_.state(),
          .address = kroNetNtohl(autoip_.address()),
          .netmask = autoip_.address() == 0 ? 0 : kroNetNtohl(AutoIp::kNetmask)};
}

bool Unit::IsRefusal(const Message& message) const {
  if (message.type == MessageType::kOffer) return confirmation_timer_.armed();
  if (message.type != MessageType::kNak) return false;
  return state_ == KRO_NET_DHCP_STATE_REBINDING ||
         message.server_id.value_or(message.header.server_address) == offer_.server_id;
}

void Unit::dhcp_clear() {
  for (Timer* timer : {&state_timer_, &arp_timer_, &t1_timer_, &t2_timer_, &confirmation_timer_}) {
    timer->dhcp_timecan();
  }
  offer_ = {};
  lease_ = {};
}

void Unit::dhcp_discover() {
  sender_.SendDiscover(parameters_.requestedAddress);
  milliseconds delay = kSlowDiscoverTime;
  if (quick_discovers_left_ > 0) {
    --quick_discovers_left_;
    delay = Around(2s, 500ms);
  } else {
    autoip_.start_autoip();
  }
  state_ = KRO_NET_DHCP_STATE_SELECTING;
  state_timer_.dhcp_timeout(delay, [this] { dhcp_init(); });
}

void Unit::TakeOffer(const Message& offer) {
  const KroNetInAddr address = offer.header.your_address;
  if (parameters_.requestedAddress != 0 && parameters_.requestedAddress != address) {
    parameters_.requestedAddress = 0;
    return;
  }
  if (!offer.server_id || !IsHostAddress(address)) return;
  if (offer.server_id == silent_server_) {
    return state_timer_.dhcp_timeout(kOtherOfferTime, [this] {
      silent_server_.reset();
      dhcp_init();
    });
  }
  silent_server_.reset();  // the server of this offer may be no better, so both get their turn
  offer_ = {.address = address, .server_id = *offer.server_id, .settings = offer.settings};
  quick_discovers_left_ = 0;
  state_ = KRO_NET_DHCP_STATE_REQUESTING;
  dhcp_retransmit(0);
}

void Unit::dhcp_retransmit(int sent) {
  if (sent == kMostRequests) {
    silent_server_ = offer_.server_id;
    return dhcp_init();
  }
  sender_.SendRequest(offer_);
  state_timer_.dhcp_timeout(Around(4s * (1 << sent), 1s),
                            [this, sent] { dhcp_retransmit(sent + 1); });
}

void Unit::CheckAddress(const Message& ack) {
  const std::optional<LeaseTimes> times = set_leasetimes(ack.times);
  if (!ack.server_id || !times) return;
  TakeSettings(offer_, ack.settings);
  offer_.server_id = *ack.server_id;
  offer_.times = *times;
  state_timer_.dhcp_timecan();
  sender_.arp_snd_request(ipadr_any, offer_.address);
  arp_timer_.dhcp_timeout(kArpCheckTime, [this] { dhcp_arp_timeout(); });
}

void Unit::dhcp_arp_timeout() {
  state_ = KRO_NET_DHCP_STATE_BOUND;
  lease_ = offer_;
  set_lease_timeouts();
  enable_dhcp();
}

void Unit::enable_dhcp() {
  listener_.Tell(KRO_NET_DHCP_EVENT_BEFORE_ADDRESS);
  if (!HasFlag(KRO_NET_DHCP_FLAG_AUTOIP_TOO)) autoip_.Stop(KRO_NET_DHCP_AUTOIP_GIVEN_UP);
  const int32_t result = setup_.SetLease(lease_);
  if (result < 0) {
    listener_.Tell(KRO_NET_DHCP_EVENT_ERROR, result);
    return StartOver();
  }
  // The lease's address has replaced all others, so an auto-IP address that is kept beside it has
  // to be added again.
  if (autoip_.state() == KRO_NET_DHCP_AUTOIP_CONFIGURED) {
    setup_.AddAddress(autoip_.address(), AutoIp::kNetmask);
  }
  restart_pause_ = 0s;
  listener_.Tell(KRO_NET_DHCP_EVENT_ADDRESS_SET);
}

void Unit::enable_autoip() {
  listener_.Tell(KRO_NET_DHCP_EVENT_BEFORE_ADDRESS);
  const int32_t result = setup_.AddAddress(autoip_.address(), AutoIp::kNetmask);
  if (result < 0) {
    autoip_.Stop(KRO_NET_DHCP_AUTOIP_OFF);
    return listener_.Tell(KRO_NET_DHCP_EVENT_ERROR, result);
  }
  listener_.Tell(HasFlag(KRO_NET_DHCP_FLAG_AUTOIP_ONLY) ? KRO_NET_DHCP_EVENT_ADDRESS_SET
                                                        : KRO_NET_DHCP_EVENT_AUTOIP_SET);
}

void Unit::StartOver() {
  dhcp_clear();
  state_ = KRO_NET_DHCP_STATE_INIT;
  state_timer_.dhcp_timeout(std::exchange(restart_pause_, kRestartPause), [this] { dhcp_init(); });
}

void Unit::set_lease_timeouts() {
  confirmation_timer_.dhcp_timecan();
  const auto arm = [](Timer& timer, uint32_t time, auto action) {
    timer.dhcp_timecan();
    if (!is_infinity(time)) timer.dhcp_timeout(seconds(time), action);
  };
  arm(state_timer_, lease_.times.end, [this] { dhcp_init(); });
  arm(t1_timer_, lease_.times.t1, [this] { t1_expire(true); });
  arm(t2_timer_, lease_.times.t2, [this] { t2_expire(true); });
}

void Unit::t1_expire(bool first) {
  state_ = KRO_NET_DHCP_STATE_RENEWING;
  if (lease_.server_id == 0) return;
  listener_.Tell(KRO_NET_DHCP_EVENT_RENEWING);
  sender_.DrawXid();
  sender_.SendRenewal(lease_, lease_.server_id);
  const auto [end, t1, t2] = lease_.times;
  if (first && t1 < t2) t1_timer_.dhcp_timeout(HalfOf(t2 - t1), [this] { t1_expire(false); });
}

void Unit::t2_expire(bool first) {
  t1_timer_.dhcp_timecan();
  state_ = KRO_NET_DHCP_STATE_REBINDING;
  listener_.Tell(KRO_NET_DHCP_EVENT_REBINDING);
  sender_.DrawXid();
  sender_.SendRenewal(lease_, ipadr_broad);
  const auto [end, t1, t2] = lease_.times;
  if (first && t2 < end) t2_timer_.dhcp_timeout(HalfOf(end - t2), [this] { t2_expire(false); });
}

void Unit::Extend(const Message& ack) {
  const std::optional<LeaseTimes> times = set_leasetimes(ack.times);
  if (!times) return;
  if (state_ == KRO_NET_DHCP_STATE_REBINDING) {
    if (!ack.server_id) return;
    // From now on, a NAK from this server is accepted. Renewals still go to the server that has
    // granted the lease; if it stays silent, the next rebinding extends the lease again.
    offer_.server_id = *ack.server_id;
  }
  lease_.times = *times;
  set_lease_timeouts();
  state_ = KRO_NET_DHCP_STATE_BOUND;
  listener_.Tell(KRO_NET_DHCP_EVENT_LEASE_EXTENDED);

  const NetworkSettings before = lease_.settings;
  TakeSettings(lease_, ack.settings);
  if (lease_.settings != before) enable_dhcp();
}

}  // namespace net::dhcp
