#include "yn/websocket/link.h"

#include <algorithm>
#include <utility>

#include "net/libnet/epoll.h"
#include "net/libnet/resolver/resolver.h"
#include "platform/wait.h"
#include "ssl/ssl.h"
#include "yn/websocket/websocket_error.h"

namespace KroYnWebSocket {
namespace {

constexpr char kName[] = "KroYnWsNet";

int32_t RefuseAnyFault(int32_t, uint32_t faults, const KroSslCert* const*, int32_t, void*) {
  return faults == 0 ? 0 : -1;
}

bool WouldBlock(int32_t result) { return result == net::kWouldBlock || result == ssl::kWouldBlock; }

int32_t SizeOf(std::span<const uint8_t> bytes) {
  return static_cast<int32_t>(std::min<size_t>(bytes.size(), INT32_MAX));
}

}  // namespace

int32_t Link::Resolve(int32_t pool, const char* host, int32_t timeout, int32_t retries) {
  KroNetInAddr address;
  if (kroNetInetPton(KRO_NET_AF_INET, host, &address) == 1) {
    addresses_ = net::HostAddresses(address);
    return CheckAbort();
  }
  int32_t result = Expose(kroNetResolverCreate(kName, pool, 0), &resolver_);
  if (result == 0) {
    result = net::FindAddresses(resolver_, host, &addresses_, timeout, retries, 0);
  }
  if (resolver_ != kNone) kroNetResolverDestroy(Withdraw(&resolver_));
  return std::min(result, 0);
}

int32_t Link::Connect(const char* host, uint16_t port, const Tls* tls) {
  for (;; addresses_.GoToNext()) {
    int32_t result = ConnectToCurrent(port);
    const bool connected = result >= 0;
    if (connected && tls != nullptr) result = StartTls(host, *tls);
    if (result >= 0) result = StopBlocking();
    if (result >= 0) return 0;
    Close();
    if (aborted_) {
      // The caller may have given up after minutes because the host has moved to another address.
      // The next attempt therefore looks it up again.
      net::ForgetAddress(addresses_.current());
      return result;
    }
    RateServer(connected ? net::Rating::kNoHandshake : net::Rating::kDoubtful);
    if (addresses_.current_is_last()) return result;
  }
}

void Link::RateServer(net::Rating rating) const {
  net::RateServer(addresses_.current_server(), rating);
}

int32_t Link::ConnectToCurrent(uint16_t port) {
  const KroNetSockaddrIn server = {.port = kroNetHtons(port), .address = addresses_.current()};
  const platform::WaitLimit limit = addresses_.LimitConnect();
  const int32_t result =
      Expose(kroNetSocket(kName, KRO_NET_AF_INET, platform::kStream, 0), &socket_);
  return result < 0 ? result : kroNetConnect(socket_, &server, sizeof server);
}

int32_t Link::StartTls(const char* host, const Tls& tls) {
  const platform::WaitLimit limit = addresses_.LimitHandshake();
  int32_t result = kroSslCreateSslConnection(tls.context, socket_, host);
  if (result < 0) return result;
  tls_ = result;
  result = tls.verify ? kroSslSetVerifyCallback(tls_, RefuseAnyFault, nullptr)
                      : kroSslDisableOption(tls_, KRO_SSL_OPTION_VERIFY_SERVER);
  return result < 0 ? result : kroSslConnect(tls_);
}

int32_t Link::StopBlocking() {
  for (const Direction direction : {kToReceive, kToSend}) {
    const bool sends = direction == kToSend;
    net::Socket& set = sets_[direction];
    set = net::Socket(kroNetEpollCreate(sends ? "KroYnWsSend" : "KroYnWsReceive", 0));
    if (!set) return set.get();
    const KroNetEpollEvent event = {.events = sends ? KRO_NET_EPOLLOUT : KRO_NET_EPOLLIN};
    const int32_t result = kroNetEpollControl(set.get(), KRO_NET_EPOLL_CTL_ADD, socket_, &event);
    if (result < 0) return result;
  }
  return net::SetOption(socket_, platform::kSocketLevel, platform::kNonBlockingMode, 1);
}

void Link::Close() {
  for (net::Socket& set : sets_) set.Close();
  if (tls_ != kNone) kroSslDeleteSslConnection(std::exchange(tls_, kNone));
  if (socket_ != kNone) kroNetSocketClose(Withdraw(&socket_));
}

int32_t Link::Receive(std::span<uint8_t> room) {
  if (const int32_t aborted = CheckAbort()) return aborted;
  const int32_t result = tls_ != kNone ? kroSslRecv(tls_, room.data(), SizeOf(room))
                                       : kroNetRecv(socket_, room.data(), SizeOf(room), 0);
  if (result == 0) return KRO_YN_WEBSOCKET_ERROR_DISCONNECTED;
  return WouldBlock(result) ? 0 : result;
}

int32_t Link::Send(std::span<const uint8_t> bytes) {
  if (const int32_t aborted = CheckAbort()) return aborted;
  const int32_t result = tls_ != kNone ? kroSslSend(tls_, bytes.data(), SizeOf(bytes))
                                       : kroNetSend(socket_, bytes.data(), SizeOf(bytes), 0);
  return WouldBlock(result) ? 0 : result;
}

int32_t Link::Await(Direction direction, platform::Deadline deadline) {
  if (const int32_t aborted = CheckAbort()) return aborted;
  for (;;) {
    KroNetEpollEvent event;
    const int32_t count = net::AwaitEvents(sets_[direction].get(), {&event, 1}, deadline);
    if (aborted_) return net::kAborted;
    if (count != 0 || platform::Now() >= deadline) return count;
  }
}

void Link::Abort() {
  base::Lock hold(lock_);
  aborted_ = true;
  // A call that is just about to begin is aborted too, here and below.
  if (resolver_ != kNone) {
    kroNetResolverAbort(resolver_, KRO_NET_RESOLVER_ABORT_FLAG_NTOA_PRESERVATION);
  }
  if (socket_ != kNone) platform::AbortSocketForGood(socket_);
}

int32_t Link::CheckAbort() const { return aborted_ ? KRO_YN_WEBSOCKET_ERROR_ABORTED : 0; }

int32_t Link::Expose(int32_t id, std::atomic<int32_t>* place) {
  if (id < 0) return id;
  base::Lock hold(lock_);
  *place = id;
  return CheckAbort();
}

int32_t Link::Withdraw(std::atomic<int32_t>* place) {
  base::Lock hold(lock_);
  return place->exchange(kNone);
}

}  // namespace KroYnWebSocket
