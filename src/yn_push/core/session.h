// One attempt to hold the push channel: looks the server up, connects, sends requests and routes
// what arrives, until the connection ends. The next attempt is another session.
//
// Its thread, "KroYnPushSession", connects and sends, and tells of events and results. While a
// connection is open "KroYnPushReceive" waits on it for packets and hands them on, so that a
// notification need not wait while the first fetches a token. Handlers are called under no lock.
// Start and Stop are the owner's; the rest is safe from any thread.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>

#include "base/mutex.h"
#include "platform/named_thread.h"
#include "yn_push/channel/connection.h"
#include "yn_push/core/command_queue.h"
#include "yn_push/core/request.h"

namespace kro::yn::push {

class Session {
 public:
  enum Event : int32_t {
    EVENT_CONNECTING,
    EVENT_ESTABLISHED,
    EVENT_DISCONNECTING,
    EVENT_DISCONNECTED,  // the last: the connection is closed, and every request has had its result
  };

  class EventHandler {
   public:
    // On the session's thread; packets come on the receiving one, and none after the last event.
    virtual void onSessionEvent(int32_t session_id, Event event) = 0;
    virtual void onReceiveNotificationPacket(int32_t session_id, const PushPacket& packet) = 0;
    virtual void onReceiveCommunicationPacket(int32_t session_id, const PushPacket& packet) = 0;
    virtual void onReceiveQueryRequestPacket(int32_t session_id, const PushPacket& packet) = 0;

   protected:
    ~EventHandler() = default;
  };

  explicit Session(EventHandler& handler);
  ~Session() { Stop(); }

  // Once. Starts the thread, which connects on behalf of the first signed-in user.
  int32_t Start();
  // Ends whatever the thread is doing, without a word to the server, and waits for it.
  void Stop();
  // The orderly end: a close message, and EVENT_DISCONNECTED when the server has answered it.
  int32_t Shutdown();

  // These return at once; the result goes to the handler, if there is one, unless the call fails.
  // KRO_YN_PUSH_ERROR_SESSION_STATE before the session is established, and after. They throw
  // std::bad_alloc.
  int32_t BindUser(const KroYnOnlineId& user, bool guest, Request::ResultHandler* handler,
                   int32_t* request_id);
  int32_t UnbindUser(const KroYnOnlineId& user, Request::ResultHandler* handler,
                     int32_t* request_id);
  int32_t ChangeUserStatus(const KroYnOnlineId& user, KroYnPushUserStatus status,
                           const Time* login_time, Request::ResultHandler* handler,
                           int32_t* request_id);
  // `request_id` may be null.
  int32_t SendPacket(Request request, int32_t* request_id);

  // Never 0.
  int32_t id() const { return id_; }
  // What the server-address lookup has asked for; 0 for nothing.
  uint32_t retry_interval() const { return retry_interval_; }
  // Whom the server had bound when the connection opened.
  Connection::BindUserInfo bind_user_info() const EXCLUDES(mutex_);

 private:
  enum State { STATE_CONNECTING, STATE_ESTABLISHED, STATE_DISCONNECTING, STATE_DISCONNECTED };

  struct Command {
    enum Type {
      CMD_SCHEDULE,  // only wakes the thread
      CMD_SHUTDOWN,
      CMD_SEND_PACKET,   // the value is the request's id
      CMD_DISCONNECTED,  // the value is what has ended the receiving thread
    } type;
    int32_t value = 0;
  };

  // session.cc
  void SessionMain();
  int32_t Run();
  int32_t StateEstablished(const Command& command);
  void ChangeState(State state, Event event);
  void Finalize(int32_t code);
  int32_t OpenConnection();
  int32_t FindServerAndConnect() EXCLUDES(mutex_);
  void CloseConnection();
  void ReceiveMain();
  int32_t ReceivePackets();
  int32_t PostCmd(const Command& command);
  void Schedule();

  // session_requests.cc
  int32_t ProcessSendPacket(int32_t request_id);
  int32_t Send(const Request& request);
  void ProcessReceivePacket(const IntrusivePtr<PushPacket>& packet);
  void IgnoreCmd(const Command& command);

  const int32_t id_;
  EventHandler& handler_;
  std::atomic<State> state_ = STATE_CONNECTING;
  std::atomic<uint32_t> retry_interval_ = 0;
  CommandQueue<Command> commands_;
  RequestList requests_;  // after the queue, into which its timers post

  mutable base::Mutex mutex_;
  Connection::BindUserInfo bind_user_info_ GUARDED_BY(mutex_);

  std::optional<Connection> connection_;
  Handle handle_;
  Handle receive_handle_;
  platform::Thread session_thread_;
  platform::Thread receive_thread_;
};

}  // namespace kro::yn::push
