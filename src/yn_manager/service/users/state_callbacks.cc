#include "yn_manager/service/users/state_callbacks.h"

#include <new>

#include "platform/log.h"

namespace KroYnManager {
namespace {

constexpr int kMaxEvents = 256;

}  // namespace

bool ByOnlineId::Accepts(const StateEvent& event) const {
  return !online_id || kroYnCmpOnlineId(&*online_id, &event.online_id) == 0;
}

void HulCbMgr::EnqueueEvent(const StateEvent& event) {
  base::Lock hold(mutex_);
  if (ended_) return;
  if (events_.size() == kMaxEvents) {
    platform::Log("[YnMgrHulCbMgr\t] %s() Event queue overflow. num = %d\n", __func__, kMaxEvents);
    events_.pop_front();
  }
  try {
    events_.push_back(event);
    waiting_ = events_.size();
  } catch (const std::bad_alloc&) {
    // The heap has logged it. The state itself has changed, and queries will show that.
  }
}

void HulCbMgr::NotifyEvents() {
  for (size_t left = waiting_; left > 0; --left) {
    const std::optional<StateEvent> event = TakeEvent();
    if (!event) return;
    Deliver(*event);
  }
}

void HulCbMgr::Term() {
  base::Lock hold(mutex_);
  ended_ = true;
  events_.clear();
  waiting_ = 0;
}

std::optional<StateEvent> HulCbMgr::TakeEvent() {
  base::Lock hold(mutex_);
  if (events_.empty()) return std::nullopt;
  const StateEvent event = events_.front();
  events_.pop_front();
  waiting_ = events_.size();
  return event;
}

void HulCbMgr::Deliver(const StateEvent& event) {
  switch (event.kind) {
    case StateEvent::kSigninState:
      return signin_state.Call(event, event.user_id, KroYnSigninState{event.state});
    case StateEvent::kActiveSigninState:
      return active_signin_state.Call(event, event.user_id, KroYnActiveSigninState{event.state});
    case StateEvent::kUserState:
      return user_state.Call(event, &event.online_id, KroYnActiveSigninState{event.state});
    case StateEvent::kBeforeSignout:
      const KroYnManagerBeforeSignoutArg info = {
          event.online_id, event.access_token ? &*event.access_token : nullptr};
      return before_signout.Call(event, event.user_id, &info);
  }
}

}  // namespace KroYnManager
