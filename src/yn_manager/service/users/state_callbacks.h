// The callbacks for changes of a user's state, and a queue of the changes that they haven't been
// called for yet. A change happens under the login service's lock, so it is only queued there. The
// thread that holds the lock delivers it after releasing the lock. All calls are safe from any
// thread.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <list>
#include <memory_resource>
#include <optional>

#include "base/mutex.h"
#include "yn_manager/data/memory.h"
#include "yn_manager/service/yn_manager_hul.h"

namespace KroYnManager {

struct StateEvent {
  enum Kind { kSigninState, kActiveSigninState, kUserState, kBeforeSignout };

  Kind kind;
  int32_t user_id;
  int32_t state = 0;                                  // the new state; not for kBeforeSignout
  KroYnOnlineId online_id = {};                       // only for kUserState and kBeforeSignout
  std::optional<KroYnAccessToken> access_token = {};  // only for kBeforeSignout
};

// Accepts the events of one user, by user id. -1 accepts those of every user.
struct ByUserId {
  bool Accepts(const StateEvent& event) const { return user_id == -1 || user_id == event.user_id; }
  int32_t user_id = -1;
};
// Accepts the events of one user, by online id. Without an id it accepts those of every user.
struct ByOnlineId {
  bool Accepts(const StateEvent& event) const;
  std::optional<KroYnOnlineId> online_id;
};

// The callbacks of one kind. Their ids are their positions in the table, counted from 1.
template <typename Callback, typename Filter>
class CallbackTable {
 public:
  int32_t Add(const Filter& filter, Callback callback, void* argument) {
    if (callback == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
    base::Lock hold(mutex_);
    for (int32_t i = 0; i < kSize; ++i) {
      if (entries_[i].callback != nullptr) continue;
      entries_[i] = {callback, filter, argument};
      return i + 1;
    }
    return KRO_YN_MANAGER_ERROR_TABLE_FULL;
  }

  int32_t Remove(int32_t id) {
    base::Lock hold(mutex_);
    if (id < 1 || id > kSize || entries_[id - 1].callback == nullptr) {
      return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
    }
    entries_[id - 1] = {};
    return 0;
  }

  // Calls the callbacks that the event is for. It goes through a copy of the table, so a callback
  // may add and remove callbacks.
  void Call(const StateEvent& event, auto... arguments) {
    for (const Entry& entry : Copy()) {
      if (entry.callback != nullptr && entry.filter.Accepts(event)) {
        entry.callback(arguments..., entry.argument);
      }
    }
  }

 private:
  static constexpr int32_t kSize = 32;

  struct Entry {
    Callback callback = nullptr;
    Filter filter;
    void* argument = nullptr;
  };

  std::array<Entry, kSize> Copy() {
    base::Lock hold(mutex_);
    return entries_;
  }

  base::Mutex mutex_;
  std::array<Entry, kSize> entries_ GUARDED_BY(mutex_);
};

class HulCbMgr {
 public:
  // Queues an event for the next NotifyEvents. At most 256 events are queued: one more replaces the
  // oldest. If memory is short, the event is lost.
  void EnqueueEvent(const StateEvent& event);

  // Delivers as many events as are queued now. Events that the callbacks cause are left for the
  // next call. The caller must hold no lock.
  void NotifyEvents();

  // Drops the queued events, and all later ones.
  void Term();

  CallbackTable<KroYnSigninStateCallback, ByUserId> signin_state;
  CallbackTable<KroYnActiveSigninStateCallback, ByUserId> active_signin_state;
  CallbackTable<KroYnUserStateCallback, ByOnlineId> user_state;
  CallbackTable<KroYnBeforeSignoutCallback, ByUserId> before_signout;

 private:
  std::optional<StateEvent> TakeEvent();
  void Deliver(const StateEvent& event);

  base::Mutex mutex_;
  bool ended_ GUARDED_BY(mutex_) = false;
  std::pmr::list<StateEvent> events_ GUARDED_BY(mutex_){Memory()};
  // The number of events. It can be read without the lock, because nearly every call of the manager
  // reads it and finds 0.
  std::atomic<size_t> waiting_ = 0;
};

}  // namespace KroYnManager
