// The control object, the centre of the push client. It keeps a session open whenever the network
// has an address and a user is signed in, keeps the users bound to the push server, and hands
// arriving packets to its handlers.
//
// Its state changes only on its own thread, "KroYnPushCtl", to which all others send commands. One
// thread makes, starts, stops and ends the object, and registers handlers and callbacks. The other
// functions may be called from any thread.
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
#include "yn_push/core/retry_delay.h"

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

  // Receives the events and packets of each session (session.h), on the same threads, and the
  // results of queries. Until a call returns, its thread can do nothing else for the connection.
  class EventHandler : public Session::EventHandler {
   public:
    // Called with the result of a query that SendQueryPacket has sent. `response` is null if none
    // has arrived.
    virtual void onReceiveQueryResponsePacket(int32_t request_id, const QueryCallback& callback,
                                              int32_t result, const PushPacket* response) = 0;

   protected:
    ~EventHandler() = default;
  };

  // Makes the control object. Network control, the account manager, the push heap and the timers'
  // thread (InitCallout) must already exist.
  static int32_t InitInstance();
  static void DestroyInstance();
  // Returns the control object, or null if there is none.
  static Ctl* GetInstance();
  ~Ctl() override;

  // Starts the control thread. Its first attempt to connect comes when the network gets an address
  // or the state of a user changes, or at once if that has happened since InitInstance.
  int32_t Start();
  // Ends the session and the control thread, and waits for both. Open user requests end with
  // KRO_YN_PUSH_ERROR_STOPPED.
  void Stop();
  bool IsStarted() const { return thread_.joinable(); }
  State GetState() const { return state_; }

  // Adds a handler. An assertion ends the process if the control thread is running.
  int32_t RegisterHandler(EventHandler* handler);
  // Removes a handler. An assertion ends the process if the control thread is running.
  void UnregisterHandler(EventHandler* handler);
  // Adds a callback for users who go online or offline. Returns KRO_YN_PUSH_ERROR_ALREADY_STARTED
  // while the control thread is running.
  int32_t RegisterPresenceChangedCallback(KroYnPushPresenceChangedCallback callback, void* argument,
                                          int32_t* id);
  // Removes a callback for users who go online or offline. Returns
  // KRO_YN_PUSH_ERROR_ALREADY_STARTED while the control thread is running.
  int32_t UnregisterPresenceChangedCallback(int32_t id);

  // Asks for a logged-in user to be shown as online. Unless the call fails, `callback` is called
  // exactly once: with 0 when the user's status at the push server is "active", or with the error
  // that has prevented it.
  int32_t SetPresenceOnline(const KroYnOnlineId& user, KroYnPushUserRequestCallback callback,
                            void* argument, int32_t* request_id);
  // Ends a request of SetPresenceOnline: unless the request has already finished, its callback gets
  // KRO_YN_PUSH_ERROR_ABORTED.
  int32_t AbortRequest(int32_t request_id);

  // Sends a packet that names its user and has a "packetType". If it is a transaction, the user's
  // access token is added. Returns KRO_YN_PUSH_ERROR_UNKNOWN before the first attempt to connect,
  // and after an error until the next attempt.
  int32_t SendPacket(IntrusivePtr<PushPacket> packet, Request::Type type);
  // Sends a packet as SendPacket does. If it is a query, `callback` gets the result.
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

  // Defined in ctl.cc:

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

  // Defined in ctl_states.cc:

  void CtlMain();
  int32_t Process(const Command& command);
  int32_t StateRunning(const Command& command);
  int32_t StateConnecting(const Command& command, Context& context);
  int32_t StateEstablished(const Command& command, Context& context);
  void StateDisconnected(Context& context, int32_t code);
  void StateError(int32_t error);
  int32_t ProcessUserRequest(int32_t id);
  int32_t ConnectSession(Context& context, int32_t* reason);
  void RetryConnect(bool session_ended, uint32_t retry_interval);
  Context& CreateContext() EXCLUDES(mutex_);
  uint32_t DestroyContext(int32_t code) EXCLUDES(mutex_);
  uint32_t DisconnectSession(Context& context, int32_t code);

  std::atomic<State> state_ = STATE_INIT;
  // The control thread is waiting for the session's thread to end (PostFromSession).
  std::atomic<bool> stopping_session_ = false;
  CommandQueue<Command> commands_;
  UserRequestList user_requests_;

  // Changes only while the control thread isn't running.
  std::pmr::list<EventHandler*> handlers_;
  // Changes only while the control thread isn't running.
  std::pmr::list<PresenceCallback> presence_callbacks_;

  int32_t network_callback_id_ = -1;
  int32_t user_callback_id_ = -1;

  // Guards only the pointer to the context. Nobody holds it while using the context.
  base::Mutex mutex_;
  std::shared_ptr<Context> context_ GUARDED_BY(mutex_);

  ReconnectDelay reconnect_delay_;  // only the control thread uses it
  Timer reconnect_timer_;

  platform::Thread thread_;
};

}  // namespace kro::yn::push
