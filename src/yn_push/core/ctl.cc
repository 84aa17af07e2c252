// How the control object is made, started and ended, and everything that other threads call.
#include "yn_push/core/ctl.h"

#include <utility>

#include "base/shared_mutex.h"
#include "common_lib/frame/no_memory.h"
#include "net/netctl/netctl.h"
#include "system/kernel/error.h"
#include "yn/ynext/panic.h"
#include "yn_push/channel/id_counter.h"

namespace kro::yn::push {
namespace {

constexpr platform::Thread::Options kCtlThread = {.stack_size = 0x8000};

// Callbacks of network control and the account manager find the control object here. They hold the
// lock while they use it, because one may still be called after it has been unregistered.
base::SharedMutex instance_lock;
Ctl* s_instance GUARDED_BY(instance_lock) = nullptr;

IdCounter presence_callback_ids;

Ctl* ExchangeInstance(Ctl* instance) {
  base::Lock hold(instance_lock);
  return std::exchange(s_instance, instance);
}

}  // namespace

int32_t Ctl::InitInstance() {
  KRO_YN_ASSERT(GetInstance() == nullptr);
  std::unique_ptr<Ctl> ctl(new (*kroYnPushMemoryGetAllocator()) Ctl);
  if (ctl == nullptr) return KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  if (const int32_t result = ctl->Init(); result < 0) return result;
  ExchangeInstance(ctl.release());
  return 0;
}

void Ctl::DestroyInstance() {
  Ctl* const ctl = GetInstance();
  if (ctl == nullptr) return;
  ctl->Stop();
  ctl->commands_.Abort();  // even if it was never started: a callback may be waiting for room
  delete ExchangeInstance(nullptr);
}

Ctl* Ctl::GetInstance() {
  base::SharedLock hold(instance_lock);
  return s_instance;
}

Ctl::Ctl()
    : handlers_(kroYnPushMemoryGetResource()),
      presence_callbacks_(kroYnPushMemoryGetResource()),
      reconnect_timer_([this] { UpdateUserStatus(); }) {}

int32_t Ctl::Init() {
  int32_t result = commands_.Init("KroYnPushCtlCmdQueue");
  if (result < 0) return result;
  result = kroNetCtlRegisterCallbackHul(LibNetCtlCallback, nullptr, &network_callback_id_);
  if (result < 0) return result;
  return user_callback_id_ =
             kroYnManagerHulAddUserStateCallback(nullptr, YnManagerUserStateCallback, nullptr);
}

Ctl::~Ctl() {
  if (user_callback_id_ >= 0) kroYnManagerHulRemoveUserStateCallback(user_callback_id_);
  if (network_callback_id_ >= 0) kroNetCtlUnregisterCallbackHul(network_callback_id_);
}

int32_t Ctl::Start() {
  KRO_YN_ASSERT(!IsStarted());
  commands_.ClearAbort();
  state_ = STATE_RUNNING;
  const int32_t result = kroKernelError(thread_.Start(
      "KroYnPushCtl", [this] { CtlMain(); }, kCtlThread));
  if (result < 0) state_ = STATE_INIT;
  return result;
}

void Ctl::Stop() {
  if (!IsStarted()) return;
  commands_.Abort();
  thread_.Join();
}

int32_t Ctl::RegisterHandler(EventHandler* handler) {
  KRO_YN_ASSERT(!IsStarted());
  return frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [&] {
    handlers_.push_back(handler);
    return 0;
  });
}

void Ctl::UnregisterHandler(EventHandler* handler) {
  KRO_YN_ASSERT(!IsStarted());
  handlers_.remove(handler);
}

int32_t Ctl::RegisterPresenceChangedCallback(KroYnPushPresenceChangedCallback callback,
                                             void* argument, int32_t* id) {
  if (IsStarted()) return KRO_YN_PUSH_ERROR_ALREADY_STARTED;
  return frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [&] {
    presence_callbacks_.push_back({callback, argument, presence_callback_ids.Next()});
    *id = presence_callbacks_.back().id;
    return 0;
  });
}

int32_t Ctl::UnregisterPresenceChangedCallback(int32_t id) {
  if (IsStarted()) return KRO_YN_PUSH_ERROR_ALREADY_STARTED;
  const size_t removed =
      presence_callbacks_.remove_if([id](const PresenceCallback& entry) { return entry.id == id; });
  return removed > 0 ? 0 : KRO_YN_PUSH_ERROR_INVALID_ARGUMENT;
}

int32_t Ctl::SetPresenceOnline(const KroYnOnlineId& user, KroYnPushUserRequestCallback callback,
                               void* argument, int32_t* request_id) {
  if (state_ == STATE_INIT || state_ == STATE_STOPPING) return KRO_YN_PUSH_ERROR_CTL_STATE;
  return frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [&] {
    const int32_t id = *request_id = user_requests_.Register(user, callback, argument);
    const int32_t result = commands_.Enqueue({Command::CMD_USER_REQUEST, id}, kPostLimit);
    return result < 0 && user_requests_.Unregister(id) ? result : 0;
  });
}

int32_t Ctl::AbortRequest(int32_t request_id) {
  if (user_requests_.SetResult(request_id, KRO_YN_PUSH_ERROR_ABORTED)) {
    // If there is no room, the thread has enough to do to be awake anyway.
    commands_.Enqueue({Command::CMD_SCHEDULE}, kOnlyIfRoom);
  }
  return 0;
}

int32_t Ctl::SendPacket(IntrusivePtr<PushPacket> packet, Request::Type type) {
  return SendQueryPacket(std::move(packet), type, nullptr, nullptr, nullptr);
}

int32_t Ctl::SendQueryPacket(IntrusivePtr<PushPacket> packet, Request::Type type,
                             KroYnPushServiceQueryResultCallback callback, void* argument,
                             int32_t* request_id) {
  const std::shared_ptr<Context> context = GetContext();
  if (context == nullptr) return KRO_YN_PUSH_ERROR_UNKNOWN;
  return frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [&] {
    return context->SendPacket(
        {.type = type, .packet = std::move(packet), .callback = {callback, argument}}, request_id);
  });
}

std::shared_ptr<Context> Ctl::GetContext() {
  base::Lock hold(mutex_);
  return context_;
}

// TCP doesn't notice an unplugged cable, so the loss of the address ends the session. Whenever the
// state becomes "address obtained" again, the client tries to connect, even if the address is the
// same: the console keeps its address when a Wi-Fi link is lost and comes back.
void Ctl::LibNetCtlCallback(int32_t old_state, int32_t new_state, int32_t, int32_t, int32_t,
                            void*) {
  if (new_state == old_state) return;
  if (new_state == KRO_NET_CTL_STATE_IPOBTAINED) PostToInstance(Command::CMD_UPDATE_USER_STATUS);
  if (old_state == KRO_NET_CTL_STATE_IPOBTAINED) PostToInstance(Command::CMD_NETWORK_LOST);
}

void Ctl::YnManagerUserStateCallback(const KroYnOnlineId*, KroYnActiveSigninState, void*) {
  PostToInstance(Command::CMD_UPDATE_USER_STATUS);
}

void Ctl::PostToInstance(Command::Type type) {
  base::SharedLock hold(instance_lock);
  if (s_instance != nullptr) s_instance->commands_.Enqueue({type}, kPostLimit);
}

void Ctl::UpdateUserStatus() { commands_.Enqueue({Command::CMD_UPDATE_USER_STATUS}, kPostLimit); }

// Posts a command from one of the session's threads, and waits for room as long as it takes. It
// gives up when the control thread, which makes the room, is itself waiting for the session's end;
// the command then no longer matters.
void Ctl::PostFromSession(const Command& command) {
  constexpr std::chrono::milliseconds kSlice{50};
  while (!stopping_session_ && commands_.Enqueue(command, kSlice) == KRO_YN_ARCH_ERROR_TIMED_OUT) {
  }
}

void Ctl::onSessionEvent(int32_t session_id, Session::Event event) {
  for (EventHandler* handler : handlers_) handler->onSessionEvent(session_id, event);
  PostFromSession({Command::CMD_SESSION_EVENT, session_id, event});
}

void Ctl::onReceiveNotificationPacket(int32_t session_id, const PushPacket& packet) {
  for (EventHandler* handler : handlers_) handler->onReceiveNotificationPacket(session_id, packet);
}

void Ctl::onReceiveCommunicationPacket(int32_t session_id, const PushPacket& packet) {
  for (EventHandler* handler : handlers_) handler->onReceiveCommunicationPacket(session_id, packet);
}

void Ctl::onReceiveQueryRequestPacket(int32_t session_id, const PushPacket& packet) {
  for (EventHandler* handler : handlers_) handler->onReceiveQueryRequestPacket(session_id, packet);
}

void Ctl::onRequestResult(int32_t request_id, Request::Type type, int32_t result,
                          const PushPacket* response, const QueryCallback& callback) {
  if (type == Request::TYPE_QUERY_REQUEST) {
    for (EventHandler* handler : handlers_) {
      handler->onReceiveQueryResponsePacket(request_id, callback, result, response);
    }
    return;
  }
  uint32_t retry_interval;
  if (response == nullptr || response->GetRetryInterval(&retry_interval) < 0) retry_interval = 0;
  PostFromSession({Command::CMD_REQUEST_RESULT, request_id, result, retry_interval});
}

void Ctl::onPresenceChanged(const KroYnOnlineId& user, KroYnPushUserPresence presence) {
  for (const PresenceCallback& callback : presence_callbacks_) {
    callback.function(&user, presence, callback.argument);
  }
}

}  // namespace kro::yn::push
