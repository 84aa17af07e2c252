// An attempt to connect, and the connection that it leads to: a session looks up the server,
// connects, sends requests and passes on what arrives, until the connection ends. The next attempt
// is a new session.
//
// A session has two threads. "KroYnPushSession" connects, sends, and reports events and results.
// "KroYnPushReceive" exists while the connection is open; it waits for packets and passes them on.
// A notification therefore doesn't have to wait while the other thread fetches an access token.
//
// Handlers are called without a lock. Only the owner calls Start and Stop; the other functions may
// be called from any thread.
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
    EVENT_DISCONNECTED,  // the last one: the connection is closed, and no more results will follow
  };

  class EventHandler {
   public:
    // Runs on the session's thread.
    virtual void onSessionEvent(int32_t session_id, Event event) = 0;
    // Runs on the receiving thread, never after EVENT_DISCONNECTED.
    virtual void onReceiveNotificationPacket(int32_t session_id, const PushPacket& packet) = 0;
    // Called with a message from another console. Runs on the receiving thread, never after
    // EVENT_DISCONNECTED.
    virtual void onReceiveCommunicationPacket(int32_t session_id, const PushPacket& packet) = 0;
    // Called with a query from another console. Runs on the receiving thread, never after
    // EVENT_DISCONNECTED.
    virtual void onReceiveQueryRequestPacket(int32_t session_id, const PushPacket& packet) = 0;

   protected:
    ~EventHandler() = default;
  };

  // The session asks for the access tokens of the signed-in users one after another, beginning with
  // the user at the index `first_user`. If there are fewer users, the index wraps around.
  //
  // The session gives up if a request is due `patience` after the first one, and the server still
  // doesn't work (server_works).
  Session(EventHandler& handler, size_t first_user, std::chrono::minutes patience);
  ~Session() { Stop(); }

  // Starts the session's thread, which connects with the access token of the first user who gets
  // one. A session can be started only once.
  int32_t Start();
  // Aborts the session, and waits for its thread to end. The server gets no close message.
  void Stop();
  // Ends the session with a close message. EVENT_DISCONNECTED follows when the server has answered
  // that message.
  int32_t Shutdown();

  // Binds a user to this console: tells the server that the user is signed in here. Like all calls
  // that send, it doesn't wait for the answer: the result goes to `handler`, which may be null.
  // Returns KRO_YN_PUSH_ERROR_SESSION_STATE if the session is not established. In that case,
  // `handler` isn't called. Throws std::bad_alloc.
  int32_t BindUser(const KroYnOnlineId& user, bool guest, Request::ResultHandler* handler,
                   int32_t* request_id);
  // Ends a user's binding. Returns and throws like BindUser.
  int32_t UnbindUser(const KroYnOnlineId& user, Request::ResultHandler* handler,
                     int32_t* request_id);
  // Declares a bound user active or asleep. Returns and throws like BindUser.
  int32_t ChangeUserStatus(const KroYnOnlineId& user, KroYnPushUserStatus status,
                           const Time* login_time, Request::ResultHandler* handler,
                           int32_t* request_id);
  // Sends any request. `request_id` may be null. Returns and throws like BindUser.
  int32_t SendPacket(Request request, int32_t* request_id);

  // Returns the session's id, which is never 0.
  int32_t id() const { return id_; }
  // Returns the index, among the signed-in users, of the last one whose access token the session
  // has asked for. If it got the token, it connects with it.
  size_t last_user() const { return last_user_; }
  // Returns whether the server has accepted a request, has said when it wants the next one, or had
  // already bound a user when the connection opened.
  bool server_works() const { return server_works_; }
  // Returns whether the session has ended because the server didn't work.
  bool gave_up() const { return gave_up_; }
  // Returns how many seconds to wait before the next session, as given by
  // ServerAddr::GetServerAddr, or 0 if there is no particular time.
  uint32_t retry_interval() const { return retry_interval_; }
  // Returns the users whom the server had already bound to this console when the connection opened.
  Connection::BindUserInfo bind_user_info() const EXCLUDES(mutex_);

 private:
  enum State { STATE_CONNECTING, STATE_ESTABLISHED, STATE_DISCONNECTING, STATE_DISCONNECTED };

  struct Command {
    enum Type {
      CMD_SCHEDULE,  // only wakes the thread
      CMD_SHUTDOWN,
      CMD_SEND_PACKET,   // the value is the request's id
      CMD_DISCONNECTED,  // the value is the error that has ended the receiving thread
    } type;
    int32_t value = 0;
  };

  // Defined in session.cc:

  void SessionMain();
  int32_t Run();
  int32_t StateEstablished(const Command& command);
  void ChangeState(State state, Event event);
  void Finalize(int32_t code);
  int32_t OpenConnection();
  int32_t FindUser(KroYnOnlineId* user);
  int32_t FindServerAndConnect() EXCLUDES(mutex_);
  void CloseConnection();
  void ReceiveMain();
  int32_t ReceivePackets();
  int32_t PostCmd(const Command& command);
  void Schedule();

  // Defined in session_requests.cc:

  int32_t ProcessSendPacket(int32_t request_id);
  int32_t AddToken(PushPacket& packet);
  int32_t GiveUpIfUseless();
  void ProcessReceivePacket(const IntrusivePtr<PushPacket>& packet);
  void IgnoreCmd(const Command& command);

  const int32_t id_;
  EventHandler& handler_;
  std::atomic<State> state_ = STATE_CONNECTING;
  const size_t first_user_;
  std::atomic<size_t> last_user_ = first_user_;
  std::atomic<uint32_t> retry_interval_ = 0;
  std::atomic<bool> server_works_ = false;
  std::atomic<bool> gave_up_ = false;
  const std::chrono::minutes patience_;
  std::optional<platform::Deadline> first_request_;  // when it was sent
  CommandQueue<Command> commands_;
  RequestList requests_;  // must end before `commands_`, into which its timers post

  mutable base::Mutex mutex_;
  Connection::BindUserInfo bind_user_info_ GUARDED_BY(mutex_);

  std::optional<Connection> connection_;
  Handle handle_;
  Handle receive_handle_;
  platform::Thread session_thread_;
  platform::Thread receive_thread_;
};

}  // namespace kro::yn::push
