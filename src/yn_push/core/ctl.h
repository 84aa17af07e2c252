// The centre of the push client. It keeps a session open whenever the network has an address and a
// user is signed in, keeps the users bound, and hands what arrives to its handlers.
//
// Whatever is to change it comes as a command to its thread, "KroYnPushCtl". Making, starting,
// stopping and ending it, and the registrations, belong to one thread; the rest is safe from any.
#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <memory_resource>

#include "base/mutex.h"
#include "platform/named_thread.h"
#include "yn_push/core/command_queue.h"
#include "yn_push/core/context.h"

namespace kro::yn::push {

class Ctl final : public Object, private Context::Handler {
 public:
  enum State : int32_t {
    STATE_INIT,
    STATE_RUNNING,
    STATE_CONNECTING,
    STATE_ESTABLISHED,
    STATE_DISCONNECTED,
    STATE_ERROR,
    STATE_STOPPING,
  };

  // Called on the threads of Session::EventHandler, which do nothing else meanwhile.
  class EventHandler : public Session::EventHandler {
   public:
    // `response` is null if there was none.
    virtual void onReceiveQueryResponsePacket(int32_t request_id, const QueryCallback& callback,
                                              int32_t result, const PushPacket* response) = 0;

   protected:
    ~EventHandler() = default;
  };

  // After network control, the account manager, the push heap and InitCallout.
  static int32_t InitInstance();
  static void DestroyInstance();
  // Null when there is none.
  static Ctl* GetInstance();
  ~Ctl() override;

  // The first attempt follows the first address or change of a user since InitInstance.
  int32_t Start();
  // Ends the session; user requests end with KRO_YN_PUSH_ERROR_STOPPED.
  void Stop();
  bool IsStarted() const { return thread_.joinable(); }
  State GetState() const { return state_; }

  // Fatal while it is started.
  int32_t RegisterHandler(EventHandler* handler);
  void UnregisterHandler(EventHandler* handler);
  // KRO_YN_PUSH_ERROR_ALREADY_STARTED while it is.
  int32_t RegisterPresenceChangedCallback(KroYnPushPresenceChangedCallback callback, void* argument,
                                          int32_t* id);
  int32_t UnregisterPresenceChangedCallback(int32_t id);

  // For a user who is logged in. Unless the call fails, `callback` is called once: when the server
  // holds the user as active, or with what has prevented that.
  int32_t SetPresenceOnline(const KroYnOnlineId& user, KroYnPushUserRequestCallback callback,
                            void* argument, int32_t* request_id);
  int32_t AbortRequest(int32_t request_id);

  // The packet names its user and has a "packetType"; a transaction gets the user's token.
  // KRO_YN_PUSH_ERROR_UNKNOWN before the first attempt to connect.
  int32_t SendPacket(IntrusivePtr<PushPacket> packet, Request::Type type);
  int32_t SendQueryPacket(IntrusivePtr<PushPacket> packet, Request::Type type,
                          KroYnPushServiceQueryResultCallback callback, void* argument,
                          int32_t* request_id);

 private:
  struct Command {
    enum Type {
      CMD_SCHEDULE,  // only wakes the thread
      CMD_SESSION_EVENT,
      CMD_REQUEST_RESULT,
      CMD_UPDATE_USER_STATUS,
      CMD_USER_REQUEST,
      CMD_NETWORK_LOST,
    } type;
    int32_t id = 0;     // of the session, the request or the user request
    int32_t value = 0;  // the event or the result
    uint32_t retry_interval = 0;
  };

  struct PresenceCallback {
    KroYnPushPresenceChangedCallback function;
    void* argument;
    int32_t id;
  };

  // ctl.cc
  Ctl();
  int32_t Init();
  static void LibNetCtlCallback(int32_t old_state, int32_t new_state, int32_t cause, int32_t value,
                                int32_t reserved, void* argument);
  static void YnManagerUserStateCallback(const KroYnOnlineId* user, KroYnActiveSigninState state,
                                         void* argument);
  static void PostToInstance(Command::Type type);
  void PostFromSession(const Command& command);
  std::shared_ptr<Context> GetContext() EXCLUDES(mutex_);

  void UpdateUserStatus() override;
  void onSessionEvent(int32_t session_id, Session::Event event) override;
  void onReceiveNotificationPacket(int32_t session_id, const PushPacket& packet) override;
  void onReceiveCommunicationPacket(int32_t session_id, const PushPacket& packet) override;
  void onReceiveQueryRequestPacket(int32_t session_id, const PushPacket& packet) override;
  void onRequestResult(int32_t request_id, Request::Type type, int32_t result,
                       const PushPacket* response, const QueryCallback& callback) override;
  void onPresenceChanged(const KroYnOnlineId& user, KroYnPushUserPresence presence) override;

  // ctl_states.cc
  void CtlMain();
  int32_t Process(const Command& command);
  int32_t StateRunning(const Command& command);
  int32_t StateConnecting(const Command& command, Context& context);
  int32_t StateEstablished(const Command& command, Context& context);
  void StateDisconnected(Context& context);
  void StateError(int32_t error);
  int32_t ProcessUserRequest(int32_t id);
  int32_t ConnectSession(Context& context, int32_t* reason);
  void RetryConnect(bool immediate, uint32_t retry_interval);
  Context& CreateContext() EXCLUDES(mutex_);
  uint32_t DestroyContext(int32_t code) EXCLUDES(mutex_);
  uint32_t DisconnectSession(Context& context, int32_t code);

  std::atomic<State> state_ = STATE_INIT;
  std::atomic<bool> stopping_session_ = false;  // its thread is being waited for
  CommandQueue<Command> commands_;
  UserRequestList user_requests_;

  // These change only while there is no thread.
  std::pmr::list<EventHandler*> handlers_;
  std::pmr::list<PresenceCallback> presence_callbacks_;
  int32_t network_callback_id_ = -1;
  int32_t user_callback_id_ = -1;

  // Guards only the pointer, and is held around no call.
  base::Mutex mutex_;
  std::shared_ptr<Context> context_ GUARDED_BY(mutex_);

  // The control thread's.
  uint32_t retry_interval_ = 0;  // the server's last, since a session was established
  bool retried_ = false;         // the quick second attempt has been used
  Timer reconnect_timer_;

  platform::Thread thread_;
};

}  // namespace kro::yn::push
