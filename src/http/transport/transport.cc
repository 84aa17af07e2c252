#include "http/transport/transport.h"

#include <algorithm>
#include <cstring>
#include <thread>
#include <utility>

#include "http/http_error.h"
#include "net/libnet/resolver/resolver.h"
#include "net/libnet/socket.h"
#include "platform/net/wait_limit.h"

namespace http {
namespace {

constexpr char kName[] = "KroLibHttp";

int32_t ResultOfLookup(int32_t result) {
  if (result == net::kResolverBadAnswer) return kResolverBadAnswer;
  if (result >= net::kResolverNoServer && result <= net::kResolverNoRecord) {
    return kResolverNoServer + (result - net::kResolverNoServer);
  }
  return result;
}

// Turns a size or a time into the signed number that the socket layer takes. One that is too large
// must not become negative, which would mean no limit.
int32_t Limited(size_t number) { return static_cast<int32_t>(std::min<size_t>(number, INT32_MAX)); }

int32_t SetOption(int32_t socket, int32_t option, int32_t value) {
  return net::SetOption(socket, platform::kSocketLevel, option, value);
}

}  // namespace

Transport::Transport(std::pmr::memory_resource* memory, size_t buffer_size)
    : buffer_(std::max<size_t>(buffer_size, 1), memory) {}

Transport::~Transport() { Close(); }

int32_t Transport::Configure(const TransportOptions& options) {
  if (options == options_) return 0;
  options_ = options;
  return socket_ < 0 ? 0 : ApplyOptions();
}

int32_t Transport::ApplyOptions() {
  const std::pair<int32_t, int32_t> values[] = {
      {platform::kReceiveTimeout, Limited(options_.receive_timeout)},
      {platform::kSendTimeout, Limited(options_.send_timeout)},
      {platform::kNonBlockingMode, options_.non_blocking},
      {platform::kTrafficPriority, options_.priority},
      {platform::kTrafficPolicy, options_.policy},
  };
  for (const auto& [option, value] : values) {
    if (value < 0) continue;
    if (const int32_t result = SetOption(socket_, option, value); result < 0) return result;
  }
  return 0;
}

int32_t Transport::Resolve(const char* host, uint16_t port, int32_t net_pool) {
  if (aborted_) return kAborted;
  if (resolver_ < 0) {
    port_ = kroNetHtons(port);
    KroNetInAddr address;
    if (kroNetInetPtonEx(KRO_NET_AF_INET, host, &address) == 1) {
      addresses_ = net::HostAddresses(address);
      return 0;
    }
    const int32_t result = StartLookup(host, net_pool);
    if (result < 0 || !options_.non_blocking) lookup_result_ = ResultOfLookup(result);
  }
  if (!lookup_result_) return kWouldBlock;
  const int32_t result = *lookup_result_;
  EndLookup();
  return result;
}

int32_t Transport::StartLookup(const char* host, int32_t net_pool) {
  const int32_t resolver = kroNetResolverCreate(kName, net_pool, 0);
  if (resolver < 0) return resolver;
  Set(resolver_, resolver);
  if (aborted_) return kAborted;
  return net::FindAddresses(resolver, host, &addresses_, Limited(options_.resolve_timeout),
                            options_.resolve_retries,
                            options_.non_blocking ? KRO_NET_RESOLVER_ASYNC : 0);
}

int32_t Transport::TakeLookupEnd() {
  // If the lookup was given up in the meantime, its event has come too late.
  if (resolver_ < 0) return kNotConnected;
  int32_t outcome = 0;
  const int32_t result = kroNetResolverGetError(resolver_, &outcome);
  lookup_result_ = ResultOfLookup(result < 0 ? result : outcome);
  return *lookup_result_;
}

void Transport::EndLookup() {
  lookup_result_.reset();
  const int32_t resolver = resolver_;
  if (resolver < 0) return;
  Unwatch();
  Set(resolver_, -1);
  // A running lookup writes into `addresses_`, so it has to be over when this returns. Another
  // thread that waits on the epoll handle may be working on the lookup at this moment. In that
  // case, the loop tries again.
  while (kroNetResolverDestroy(resolver) == net::kResolverBusy) {
    kroNetResolverAbort(resolver, 0);
    std::this_thread::yield();
  }
}

int32_t Transport::OpenSocket() {
  const int32_t socket = kroNetSocket(kName, KRO_NET_AF_INET, platform::kStream, 0);
  if (socket < 0) return socket;
  Set(socket_, socket);
  return ApplyOptions();
}

int32_t Transport::Connect() {
  for (;;) {
    if (socket_ < 0) {
      if (const int32_t result = OpenSocket(); result < 0) return result;
    }
    const int32_t result = ConnectToCurrent();
    if (result >= 0 || result == kWouldBlock || !IsServersFault()) return result;
    net::RateServer(server(), net::Rating::kDoubtful);
    if (!GoToNextServer()) return result;
  }
}

bool Transport::GoToNextServer() {
  if (!IsServersFault() || addresses_.current_is_last()) return false;
  Close();
  addresses_.GoToNext();
  return true;
}

int32_t Transport::ConnectToCurrent() {
  if (aborted_) return kAborted;

  // The socket layer's time-out for sending applies to connecting too, so it is changed for that
  // time.
  int32_t result = SetOption(socket_, platform::kSendTimeout, Limited(options_.connect_timeout));
  if (result < 0) return result;
  const platform::WaitLimit limit = addresses_.LimitConnect();
  const KroNetSockaddrIn peer = {.port = port_, .address = addresses_.current()};
  result = kroNetConnect(socket_, &peer, sizeof peer);
  SetOption(socket_, platform::kSendTimeout, Limited(options_.send_timeout));
  switch (result) {
    case net::kInProgress:
    case net::kAlready:
      return kWouldBlock;
    case net::kIsConnected:
      return 0;
    case net::kWouldBlock:
    case net::kTimedOut:
      return kTimedOut;
  }
  return result;
}

// Returns whether the server is to blame for the step that has just failed: nobody has aborted the
// step, and the thread's time limit hasn't passed.
bool Transport::IsServersFault() const { return !aborted_ && !platform::WaitLimit::HasPassed(); }

int32_t Transport::PrepareTls(const TlsOptions& options) {
  if (!unread_.empty()) return kBadResponse;
  const int32_t tls = kroSslCreateSslConnection(options.context, socket_, options.server_name);
  if (tls < 0) return tls;
  Set(tls_, tls);
  int32_t result = kroSslDisableOptionInternalInsecure(tls, KRO_SSL_OPTIONS_INTERNAL);
  if (result >= 0) result = kroSslEnableOptionInternal(tls, options.option_bits);
  if (result >= 0 && options.verify != nullptr) {
    result = kroSslSetVerifyCallback(tls, options.verify, options.verify_argument);
  }
  if (result >= 0 && options.version != 0) result = kroSslSetSslVersion(tls, options.version);
  return result;
}

int32_t Transport::Handshake() {
  if (aborted_) return kAborted;
  int32_t result;
  {
    const platform::WaitLimit limit = addresses_.LimitHandshake();
    result = kroSslConnect(tls_);
  }
  result = result == net::kTimedOut ? kTimedOut : ResultOfStep(result);
  TlsError error;
  if (result < 0 && result != kWouldBlock) {
    kroSslGetSslError(tls_, &error.error, &error.detail);
    if (IsServersFault()) net::RateServer(server(), net::Rating::kNoHandshake);
  }
  peer_is_proven_ = result >= 0;
  SetTlsError(error);
  return std::min(result, 0);
}

int32_t Transport::Send(std::string_view data, bool no_delay) {
  if (aborted_) return kAborted;
  if (socket_ < 0) return kNotConnected;
  if (no_delay != no_delay_) {
    const int32_t result =
        net::SetOption(socket_, platform::kTcpLevel, platform::kNoDelay, no_delay);
    if (result < 0) return result;
    no_delay_ = no_delay;
  }
  const int32_t size = Limited(data.size());
  return ResultOfStep(tls_ != 0 ? kroSslSend(tls_, data.data(), size)
                                : kroNetSend(socket_, data.data(), size, 0));
}

int32_t Transport::Peek(std::string_view& bytes, size_t at_least) {
  if (at_least > buffer_.size()) return kBufferTooSmall;
  if (aborted_) return kAborted;
  while (unread_.size() < at_least) {
    const size_t kept = unread_.size();
    if (kept > 0) memmove(buffer_.data(), unread_.data(), kept);
    const int32_t size = ReceiveOnce(std::span(buffer_).subspan(kept));
    unread_ = {buffer_.data(), kept + std::max(size, 0)};
    wants_more_ = size == kWouldBlock;
    if (size < 0) return size;
    if (size == 0) break;
  }
  bytes = unread_;
  return Limited(bytes.size());
}

void Transport::Consume(size_t count) { unread_.remove_prefix(std::min(count, unread_.size())); }

int32_t Transport::Receive(std::span<char> room) {
  if (room.empty()) return 0;
  if (unread_.empty() && room.size() >= buffer_.size()) return ReceiveOnce(room);
  std::string_view bytes;
  if (const int32_t result = Peek(bytes); result <= 0) return result;
  const size_t size = bytes.copy(room.data(), room.size());
  Consume(size);
  return static_cast<int32_t>(size);
}

int32_t Transport::ReceiveOnce(std::span<char> room) {
  if (aborted_) return kAborted;
  if (socket_ < 0) return kNotConnected;
  if (receive_end_) return *receive_end_;
  const int32_t size = Limited(room.size());
  const int32_t result = ResultOfStep(tls_ != 0 ? kroSslRecv(tls_, room.data(), size)
                                                : kroNetRecv(socket_, room.data(), size, 0));
  if (result <= 0 && result != kWouldBlock) receive_end_ = result;
  return result;
}

// Returns `result` in the form that callers need. The socket layer and the SSL library return
// "would block" even if a blocking call has waited until its time-out has passed.
int32_t Transport::ResultOfStep(int32_t result) const {
  if (result != net::kWouldBlock && result != ssl::kWouldBlock) return result;
  return options_.non_blocking ? kWouldBlock : kTimedOut;
}

bool Transport::HasBufferedBytes() const {
  return (!unread_.empty() && !wants_more_) || (tls_ != 0 && kroSslHasPending(tls_) == 1);
}

bool Transport::IsAlive() const {
  if (socket_ < 0 || aborted_ || receive_end_ || !unread_.empty() || HasBufferedBytes()) {
    return false;
  }
  char byte;
  return kroNetRecv(socket_, &byte, 1, platform::kPeek | platform::kDoNotWait) == net::kWouldBlock;
}

void Transport::Close() {
  EndLookup();
  Unwatch();
  if (const int32_t tls = tls_; tls != 0) {
    Set(tls_, 0);
    kroSslClose(tls);
    kroSslDeleteSslConnection(tls);
  }
  if (const int32_t socket = socket_; socket >= 0) {
    Set(socket_, -1);
    kroNetSocketClose(socket);
    if (!std::exchange(peer_is_proven_, false)) net::ForgetAddress(addresses_.current());
    std::ranges::fill(buffer_, 0);
  }
  no_delay_ = false;
  unread_ = {};
  wants_more_ = false;
  receive_end_.reset();
}

void Transport::Abort() {
  base::Lock hold(lock_);
  aborted_ = true;
  // This also ends a lookup or a call on the socket that is only about to begin.
  if (resolver_ >= 0) kroNetResolverAbort(resolver_, KRO_NET_RESOLVER_ABORT_FLAG_NTOA_PRESERVATION);
  if (socket_ >= 0) platform::AbortSocketForGood(socket_);
}

void Transport::ForgetAbort() {
  if (!aborted_) return;
  Close();
  aborted_ = false;
}

int32_t Transport::Watch(const std::shared_ptr<EpollHandle>& handle, int32_t id, uint32_t events,
                         bool caller_has_bytes) {
  EpollWatch::Target target = {.source = resolver_, .id = id, .events = KRO_NET_EPOLLIN};
  if (resolver_ < 0) {
    if (socket_ < 0) return kNotConnected;
    target.source = socket_;
    target.events = events;
    target.readable = (events & KRO_NET_EPOLLIN) != 0 && (caller_has_bytes || HasBufferedBytes());
  }
  const int32_t result = watch_.Set(handle, target);
  if (result < 0 || resolver_ < 0 || !aborted_) return result;
  // The lookup was aborted, perhaps before the watch began. In that case, the lookup no longer
  // reports anything, so the handle does it instead.
  target.readable = true;
  return watch_.Set(handle, target);
}

void Transport::Unwatch() { watch_.Clear(); }

Transport::Status Transport::status() const {
  base::Lock hold(lock_);
  KroNetSockInfo info;
  return {.socket = socket_,
          .resolver = resolver_,
          .tls = tls_,
          .tls_error = tls_error_,
          .aborted = aborted_,
          .established = socket_ >= 0 && kroNetGetSockInfo(socket_, &info, 1, 0) == 1 &&
                         info.tcp_state == KRO_NET_SOCKINFO_STATE_ESTABLISHED};
}

void Transport::SetTlsError(TlsError error) {
  base::Lock hold(lock_);
  tls_error_ = error;
}

void Transport::Set(int32_t& id, int32_t value) {
  base::Lock hold(lock_);
  id = value;
}

}  // namespace http
