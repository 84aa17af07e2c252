// The states of a session, and what its two threads do.
//
//   connecting -> established -Shutdown-> disconnecting
//        |             |                       |
//        `-------------+-----------------------+-> disconnected
//              a failure, the connection's end, or Stop
#include "yn_push/core/session.h"

#include <utility>

#include "common_lib/frame/no_memory.h"
#include "platform/log.h"
#include "system/kernel/error.h"
#include "updater/core/upsrv.h"
#include "yn_push/channel/access_token.h"
#include "yn_push/channel/id_counter.h"
#include "yn_push/channel/lookups.h"
#include "yn_push/core/signed_in_users.h"

namespace kro::yn::push {
namespace {

constexpr platform::Thread::Options kSessionThread = {.stack_size = 65536};
constexpr std::chrono::minutes kAttemptLimit{2};
constexpr std::chrono::seconds kUpdaterLimit{10};

IdCounter session_ids;

// Logs which step of an attempt to connect has failed, and returns its result. The system's own
// line about the end of the attempt has only the result, which can be the same for every step.
int32_t LogFailure(const char* step, int32_t result) {
  platform::Log("[push] %s (%x)\n", step, result);
  return result;
}

}  // namespace

Session::Session(EventHandler& handler, size_t first_user, std::chrono::minutes patience)
    : id_(session_ids.Next()),
      handler_(handler),
      first_user_(first_user),
      patience_(patience),
      requests_([this] { Schedule(); }) {}

int32_t Session::Start() {
  handle_.Init();
  receive_handle_.Init();
  if (const int32_t result = commands_.Init("KroYnPushSessionCmdQueue"); result < 0) return result;
  return kroKernelError(session_thread_.Start(
      "KroYnPushSession", [this] { SessionMain(); }, kSessionThread));
}

void Session::Stop() {
  if (!session_thread_.joinable()) return;
  handle_.Cancel(KRO_YN_PUSH_ERROR_ABORTED);
  commands_.Abort();
  session_thread_.Join();
}

int32_t Session::Shutdown() { return PostCmd({Command::CMD_SHUTDOWN}); }

Connection::BindUserInfo Session::bind_user_info() const {
  base::Lock hold(mutex_);
  return bind_user_info_;
}

int32_t Session::PostCmd(const Command& command) {
  if (state_ != STATE_ESTABLISHED) return KRO_YN_PUSH_ERROR_SESSION_STATE;
  const int32_t result = commands_.Enqueue(command, kPostLimit);
  return result == KRO_YN_EXT_ERROR_ABORTED ? KRO_YN_PUSH_ERROR_SESSION_STATE : result;
}

// Wakes the session's thread. If the queue is full, it is awake anyway. A timer's action must not
// wait for room here: the session's thread makes the room, and may itself be waiting for that
// action when it ends a request.
void Session::Schedule() { commands_.Enqueue({Command::CMD_SCHEDULE}, kOnlyIfRoom); }

void Session::SessionMain() {
  ChangeState(STATE_CONNECTING, EVENT_CONNECTING);
  const int32_t code = frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [this] { return Run(); });
  Finalize(code);
  platform::Log("YnPush Disconnected. (code=%x)\n", code);
  ChangeState(STATE_DISCONNECTED, EVENT_DISCONNECTED);
}

// Connects, and works until the session ends. Returns the error that has ended it.
int32_t Session::Run() {
  if (const int32_t result = OpenConnection(); result < 0) return result;
  platform::Log("YnPush Established.\n");
  ChangeState(STATE_ESTABLISHED, EVENT_ESTABLISHED);
  for (;;) {
    Command command;
    if (const int32_t result = commands_.Dequeue(&command); result < 0) return result;
    if (state_ == STATE_ESTABLISHED) {
      if (const int32_t result = StateEstablished(command); result < 0) return result;
    } else if (command.type == Command::CMD_DISCONNECTED) {
      return KRO_YN_PUSH_ERROR_DISCONNECTED;
    } else {
      IgnoreCmd(command);
    }
    requests_.DeliverFinished();
  }
}

int32_t Session::StateEstablished(const Command& command) {
  switch (command.type) {
    case Command::CMD_SCHEDULE:
      break;
    case Command::CMD_SHUTDOWN:
      // The state changes before the close message is sent. Otherwise the server's answer might be
      // taken for a dropped connection.
      ChangeState(STATE_DISCONNECTING, EVENT_DISCONNECTING);
      return connection_->Shutdown(&handle_);
    case Command::CMD_SEND_PACKET:
      return ProcessSendPacket(command.value);
    case Command::CMD_DISCONNECTED:
      return command.value;
  }
  return 0;
}

void Session::ChangeState(State state, Event event) {
  state_ = state;
  handler_.onSessionEvent(id_, event);
}

void Session::Finalize(int32_t code) {
  // The queue is closed first, so that nobody waits for room in it and no more commands arrive.
  commands_.Abort();
  CloseConnection();
  for (Command command; commands_.TryDequeue(&command);) IgnoreCmd(command);
  requests_.SetErrorAll(code);
  requests_.DeliverFinished(RequestList::kSessionEnds);
}

int32_t Session::OpenConnection() {
  // The account manager asks the updater before it fetches a token. The process starts the updater
  // a moment after this client.
  kro::Updater::AwaitStart(platform::After(kUpdaterLimit));
  // The steps have no common time limit. Without this one, a server that never answers would keep
  // the console from ever receiving a notification again.
  Timer limit([this] { handle_.Cancel(KRO_YN_PUSH_ERROR_REQUEST_TIMEOUT); });
  limit.Start(kAttemptLimit);
  int32_t result = FindServerAndConnect();
  limit.Stop();
  if (result >= 0) result = handle_.CheckCancel();
  if (result < 0) return result;
  return kroKernelError(receive_thread_.Start(
      "KroYnPushReceive", [this] { ReceiveMain(); }, kSessionThread));
}

// Finds the first user who gets an access token. The others can be reached all the same, because
// the connection serves all users.
int32_t Session::FindUser(KroYnOnlineId* user) {
  SignedInUsers users;
  if (const int32_t result = users.Fetch(); result < 0) return result;
  int32_t result = KRO_YN_PUSH_ERROR_NO_USER_TO_CONNECT;
  const size_t count = users.all().size();
  for (size_t tried = 0; tried < count; ++tried) {
    last_user_ = (first_user_ + tried) % count;
    const KroYnManagerUserInfo& info = users.all()[last_user_];
    YnAccessToken token;
    result = YnAccessToken::GetToken(&handle_, &info.yn_id.handle, &token);
    // The service may have renamed the user. The account manager learns that with the token.
    if (result >= 0) return kroYnManagerHulGetOnlineId(info.user_id, user);
    if (handle_.CheckCancel() < 0) break;
  }
  return result;
}

int32_t Session::FindServerAndConnect() {
  KroYnOnlineId user;
  int32_t result = FindUser(&user);
  if (result < 0) return LogFailure("Getting an access token has failed", result);
  ServiceBaseUrl base_url;
  result = ServiceBaseUrl::GetServiceBaseUrl(&handle_, "pushNotification", user, &base_url);
  if (result < 0) return LogFailure("Asking base_url_host for the push service has failed", result);
  ServerAddr server;
  uint32_t retry_interval = 0;
  result = ServerAddr::GetServerAddr(&handle_, base_url.GetStr(), user, &server, &retry_interval);
  retry_interval_ = retry_interval;
  if (result < 0) return LogFailure("Asking the push service for a server has failed", result);

  Connection::BindUserInfo bound;
  result = connection_.emplace().Connect(&handle_, &user, server.GetStr(), &bound);
  if (result < 0) return LogFailure("Connecting to the push server has failed", result);
  server_works_ = bound.activeCount + bound.sleepCount > 0;
  base::Lock hold(mutex_);
  bind_user_info_ = bound;
  return 0;
}

void Session::CloseConnection() {
  receive_handle_.Cancel(KRO_YN_PUSH_ERROR_ABORTED);
  receive_thread_.Join();
  connection_.reset();
}

void Session::ReceiveMain() {
  const int32_t code =
      frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [this] { return ReceivePackets(); });
  // The session's thread may be in a call for the connection that has just ended, which might take
  // minutes. Cancelling its handle ends that call.
  if (state_ != STATE_DISCONNECTING) handle_.Cancel(code);
  commands_.Enqueue({Command::CMD_DISCONNECTED, code}, kWithoutLimit);
}

// Receives packets until that fails, and returns the failure.
int32_t Session::ReceivePackets() {
  for (;;) {
    IntrusivePtr<PushPacket> packet;
    const int32_t result = connection_->ReceivePacket(&receive_handle_, &packet);
    if (result < 0) return result;
    ProcessReceivePacket(packet);
  }
}

}  // namespace kro::yn::push
