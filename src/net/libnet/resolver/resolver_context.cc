#include "net/libnet/resolver/resolver_context.h"

#include <utility>

#include "base/text.h"
#include "net/libnet/epoll.h"
#include "net/libnet/resolver/resolver.h"
#include "platform/net/event_set.h"

namespace net::dns {
namespace {

constexpr int32_t kNoSocket = -1;
constexpr int64_t kNever = -1;

int32_t AbortFlagFor(Destination destination) {
  return IsForHostName(destination) ? KRO_NET_RESOLVER_ABORT_FLAG_ATON_PRESERVATION
                                    : KRO_NET_RESOLVER_ABORT_FLAG_NTOA_PRESERVATION;
}

}  // namespace

ResolverContext::ResolverContext(Socket id, std::string_view name) : id_(std::move(id)) {
  base::CopyTerminated(name_, name);
}

int32_t ResolverContext::Start(const Request& request) {
  if (const int32_t flag = AbortFlagFor(request.destination); (kept_aborts_ & flag) != 0) {
    kept_aborts_ &= ~flag;
    if (!busy()) last_result_ = kAborted;
    return kAborted;
  }
  if (busy()) return kResolverBusy;
  // If nobody has read the event of the last abort yet, it would look like the end of this lookup.
  if (last_result_ == kAborted) platform::WithdrawAbortEvent(id_.get());
  ever_started_ = true;
  last_result_ = 0;

  if (request.known_answer) {
    last_result_ = Deliver(*request.known_answer, request.destination);
    // The caller's epoll set reports this end like that of any other lookup.
    if (!request.blocking && last_result_ == 0) platform::WatchQuery(id_.get(), kNoSocket, 0);
    return last_result_;
  }

  lookup_.emplace(request.name, request.destination, request.patience, name_);
  lookup_->Begin();
  if (request.blocking) return Finish(Await());
  const int32_t result = lookup_->ended() && lookup_->result() < 0 ? lookup_->result() : Watch();
  return result < 0 ? Finish(result) : 0;
}

bool ResolverContext::Advance() {
  // The event may be left over from an earlier lookup.
  if (!watching_) return busy();
  lookup_->Advance();
  const int32_t result = lookup_->ended() ? lookup_->result() : Watch();
  if (lookup_->ended() || result < 0) Finish(result);
  return busy();
}

int32_t ResolverContext::Abort(int32_t flags) {
  if (busy()) {
    kroNetSocketAbort(id_.get(), 0);
    if (!watching_) {
      aborted_ = true;
      return kroNetEpollAbort(waiting_set_.get(), 0);
    }
    Finish(kAborted);
  }
  kept_aborts_ |= flags;
  return ever_started_ || flags != 0 ? 0 : kNothingToAbort;
}

int32_t ResolverContext::Await() {
  if (!lookup_->ended() && !waiting_set_) waiting_set_ = Socket(kroNetEpollCreate(name_, 0));
  const int32_t set = waiting_set_.get();
  while (!lookup_->ended()) {
    if (set < 0) return set;
    const Exchange& exchange = lookup_->exchange();
    KroNetEpollEvent event = {exchange.connecting() ? KRO_NET_EPOLLOUT : KRO_NET_EPOLLIN};
    int32_t result = kroNetEpollControl(set, KRO_NET_EPOLL_CTL_MOD, exchange.socket(), &event);
    if (result < 0) return result;
    const int32_t timeout = lookup_->time_left();
    {
      base::Unlock waiting(library_lock);
      result = kroNetEpollWait(set, &event, 1, timeout);
    }
    if (aborted_) return kAborted;
    // An abort of an earlier lookup may have come after its last wait.
    if (result < 0 && result != kAborted) return result;
    lookup_->Advance();
  }
  return lookup_->result();
}

// Makes the id report an event when the lookup can continue. After an answer from the cache, it
// does so immediately.
int32_t ResolverContext::Watch() {
  watching_ = true;
  return FromPlatform(
      platform::WatchQuery(id_.get(), lookup_->exchange().socket(), lookup_->time_left()));
}

int32_t ResolverContext::Finish(int32_t result) {
  if (std::exchange(watching_, false)) platform::WatchQuery(id_.get(), kNoSocket, kNever);
  lookup_.reset();
  aborted_ = false;
  return last_result_ = result;
}

}  // namespace net::dns
