// What the control thread does, state by state.
//
//                   an address, a user          the session's event
//   init -> running ------------------> connecting ------------> established
//            ^   ^                           |                       |
//            |   `---- disconnected <--------+-----------------------'
//            |                         the session has ended, or the network
//            `-------- error <-- a failure in any state; the context goes too
//
// On the way back from "disconnected" and "error" to "running" the reconnect timer is started. Stop
// leads from every state to STATE_STOPPING.
#include <utility>

#include "common_lib/frame/no_memory.h"
#include "net/netctl/netctl.h"
#include "yn_push/core/ctl.h"

namespace kro::yn::push {
namespace {

bool IsNetworkConnected() {
  KroNetCtlInfo info;
  return kroNetCtlGetInfoHul(KRO_NET_CTL_INFO_IP_ADDRESS, &info) >= 0;
}

bool SignedInUserExists() {
  int32_t count = 0;
  return kroYnManagerHulGetUserNum(KRO_YN_MANAGER_FILTER_SIGNED_IN, &count) >= 0 && count > 0;
}

// A session that has ended refuses requests, and the event that reports its end is already on the
// way. The refusal is therefore not passed on as an error: after an error the next attempt waits a
// minute, and after a dropped connection only a second.
int32_t UpdateSessionStatus(Context& context) {
  const int32_t result = context.UpdateSessionStatus();
  return result == KRO_YN_PUSH_ERROR_SESSION_STATE ? 0 : result;
}

int32_t UpdateUsers(Context& context) {
  const int32_t result = context.UpdateUserContextStatus();
  return result < 0 ? result : UpdateSessionStatus(context);
}

}  // namespace

void Ctl::CtlMain() {
  Command command;
  while (commands_.Dequeue(&command) >= 0) {
    const int32_t result =
        frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [&] { return Process(command); });
    if (result < 0) {
      if (command.type == Command::CMD_USER_REQUEST) user_requests_.SetResult(command.id, result);
      StateError(result);
    }
    user_requests_.ProcessFinishedRequest();
  }
  state_ = STATE_STOPPING;
  reconnect_timer_.Stop();
  while (commands_.TryDequeue(&command)) {
  }
  DestroyContext(KRO_YN_PUSH_ERROR_STOPPED);
  user_requests_.SetFinishedAll(KRO_YN_PUSH_ERROR_STOPPED);
  user_requests_.ProcessFinishedRequest();
}

int32_t Ctl::Process(const Command& command) {
  if (command.type == Command::CMD_USER_REQUEST) return ProcessUserRequest(command.id);
  if (state_ == STATE_RUNNING) return StateRunning(command);

  Context& context = *GetContext();  // it stays, because only this thread ends it
  const bool is_event = command.type == Command::CMD_SESSION_EVENT;
  if (is_event && command.id != context.GetSessionId()) return 0;
  if (is_event && command.value == Session::EVENT_DISCONNECTED) {
    StateDisconnected(context, KRO_YN_PUSH_ERROR_DISCONNECTED);
    return 0;
  }
  if (command.type == Command::CMD_NETWORK_LOST) {
    StateDisconnected(context, KRO_YN_PUSH_ERROR_NO_NETWORK);
    return 0;
  }
  return state_ == STATE_CONNECTING ? StateConnecting(command, context)
                                    : StateEstablished(command, context);
}

int32_t Ctl::StateRunning(const Command& command) {
  if (command.type != Command::CMD_UPDATE_USER_STATUS) return 0;
  int32_t reason;
  return ConnectSession(CreateContext(), &reason);
}

int32_t Ctl::StateConnecting(const Command& command, Context& context) {
  if (command.type != Command::CMD_SESSION_EVENT || command.value != Session::EVENT_ESTABLISHED) {
    return 0;
  }
  if (const int32_t result = UpdateUsers(context); result < 0) return result;
  reconnect_delay_.SetEstablished();
  state_ = STATE_ESTABLISHED;
  return 0;
}

int32_t Ctl::StateEstablished(const Command& command, Context& context) {
  if (command.type == Command::CMD_UPDATE_USER_STATUS) return UpdateUsers(context);
  if (command.type != Command::CMD_REQUEST_RESULT) return 0;
  context.ProcessRequestResult(command.id, command.value, command.retry_interval);
  return UpdateSessionStatus(context);
}

void Ctl::StateDisconnected(Context& context, int32_t code) {
  state_ = STATE_DISCONNECTED;
  // A short session makes the next delay longer, because the server may have ended it. If the
  // console has lost its network instead, the session must not count.
  const bool lost_early = code == KRO_YN_PUSH_ERROR_NO_NETWORK && reconnect_delay_.SessionIsShort();
  RetryConnect(!lost_early, DisconnectSession(context, code));
}

void Ctl::StateError(int32_t error) {
  state_ = STATE_ERROR;
  RetryConnect(false, DestroyContext(error));
}

int32_t Ctl::ProcessUserRequest(int32_t id) {
  Context& context = CreateContext();
  const bool waits = context.StartPresenceOnlineRequest(id);
  if (const int32_t result = context.UpdateUserContextStatus(); result < 0) return result;
  if (!waits || state_ == STATE_CONNECTING) return 0;
  if (state_ == STATE_ESTABLISHED) return UpdateSessionStatus(context);
  int32_t reason;
  const int32_t result = ConnectSession(context, &reason);
  return result < 0 ? result : reason;
}

// Starts a session if there is an address and a signed-in user. Otherwise it starts the reconnect
// timer, and `reason` says what is missing.
int32_t Ctl::ConnectSession(Context& context, int32_t* reason) {
  *reason = !IsNetworkConnected()   ? KRO_YN_PUSH_ERROR_NO_NETWORK
            : !SignedInUserExists() ? KRO_YN_PUSH_ERROR_NOT_SIGNED_IN
                                    : 0;
  if (*reason != 0) {
    RetryConnect(false, 0);
    return 0;
  }
  reconnect_timer_.Stop();
  if (const int32_t result = context.ConnectSession(); result < 0) return result;
  state_ = STATE_CONNECTING;
  return 0;
}

void Ctl::RetryConnect(bool session_ended, uint32_t retry_interval) {
  reconnect_timer_.Start(reconnect_delay_.Next(session_ended, retry_interval));
  state_ = STATE_RUNNING;
}

Context& Ctl::CreateContext() {
  base::Lock hold(mutex_);
  if (context_ == nullptr) {
    Context::Handler& handler = *this;
    context_ = std::allocate_shared<Context>(
        std::pmr::polymorphic_allocator<>(kroYnPushMemoryGetResource()), handler, user_requests_);
  }
  return *context_;
}

// Ends the session and forgets the users. Returns the session's retry interval.
uint32_t Ctl::DestroyContext(int32_t code) {
  std::shared_ptr<Context> context;
  {
    base::Lock hold(mutex_);
    context = std::move(context_);
  }
  return context != nullptr ? DisconnectSession(*context, code) : 0;
}

// Ends the session and keeps the users. Returns the session's retry interval.
uint32_t Ctl::DisconnectSession(Context& context, int32_t code) {
  stopping_session_ = true;
  const uint32_t retry_interval =
      context.DisconnectSession(code, reconnect_delay_.SessionIsShort());
  stopping_session_ = false;
  return retry_interval;
}

}  // namespace kro::yn::push
