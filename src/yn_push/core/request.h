// The requests of a session: packets that it has to send, from their start until their handlers
// have received the result.
//
//   Start -> running -> answer, time-out or failure -> finished -> DeliverFinished
//
// A request finishes with the first result that it gets. If it is of a type that the server doesn't
// answer, it finishes when it has been sent, and no result is delivered. Any thread may use the
// list. Handlers run without a lock, on the thread that calls DeliverFinished.
#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <memory_resource>
#include <optional>

#include "base/mutex.h"
#include "yn_push/channel/packet.h"
#include "yn_push/core/callbacks.h"
#include "yn_push/core/timer.h"

namespace kro::yn::push {

struct Request {
  enum Type : int32_t {
    TYPE_REQUEST_TRANSACTION = 0,  // answered by a control response
    TYPE_REQUEST_NO_RESPONSE = 1,
    TYPE_QUERY_REQUEST = 2,  // answered by a query response
    TYPE_QUERY_RESPONSE = 3,
  };

  class ResultHandler {
   public:
    // Called with a request's result. `response` is null if none has arrived.
    virtual void onRequestResult(int32_t request_id, Type type, int32_t result,
                                 const PushPacket* response, const QueryCallback& callback) = 0;

   protected:
    ~ResultHandler() = default;
  };

  bool IsAnswered() const { return type == TYPE_REQUEST_TRANSACTION || type == TYPE_QUERY_REQUEST; }

  Type type = TYPE_REQUEST_TRANSACTION;
  IntrusivePtr<PushPacket> packet = {};
  bool with_token = false;  // the access token of the packet's user is added when it is sent
  ResultHandler* handler = nullptr;
  QueryCallback callback = {};
};

// Returns 0 if a control response says that a request of this method has succeeded, and otherwise
// an error.
int32_t ResultOfTransaction(int32_t method, const PushPacket& response);

class RequestList {
 public:
  // `timed_out` is called on the timers' thread when a request has timed out, so that the owner
  // knows that there is a result to deliver.
  explicit RequestList(std::function<void()> timed_out);

  // Adds a request. If the server answers requests of its type, the packet gets a transaction id.
  // Throws std::bad_alloc.
  int32_t Start(Request request, int32_t* id) EXCLUDES(mutex_);
  // Removes a request, so that no result is delivered. Returns false if the request has already
  // finished. In that case, its result is still delivered.
  bool Cancel(int32_t id) EXCLUDES(mutex_);

  // Returns a running request, so that its packet can be sent, or nothing if the request has
  // finished.
  std::optional<Request> TakePacket(int32_t id) EXCLUDES(mutex_);
  // Call this when a request has been sent. If the server answers requests of its type, the request
  // times out 60 seconds later. Otherwise, it is now finished.
  void SetSent(int32_t id) EXCLUDES(mutex_);
  // Finishes the running request that has this type and the response's transaction id, if there is
  // one.
  void SetResponse(Request::Type type, const IntrusivePtr<PushPacket>& response) EXCLUDES(mutex_);
  // Finishes a request with an error, if it is still running.
  void SetError(int32_t id, int32_t error) EXCLUDES(mutex_);
  // Finishes all running requests with an error.
  void SetErrorAll(int32_t error) EXCLUDES(mutex_);

  enum Moment { kSessionGoesOn, kSessionEnds };
  // Gives the results of finished requests to their handlers, in the order in which they finished.
  // When the session ends, nothing is delivered for transactions that have had no response.
  void DeliverFinished(Moment moment = kSessionGoesOn) EXCLUDES(mutex_);

 private:
  // An entry's destructor waits for its timer's action if that is running, and the action takes the
  // lock. An entry must therefore never be destroyed while the lock is held: it is first moved to a
  // list on the stack.
  struct Entry {
    Entry(RequestList* list, Request started);

    const int32_t id;
    Request request;
    int32_t method = -1;
    TranId tran_id;
    int32_t result = 0;
    IntrusivePtr<PushPacket> response;
    Timer timer;
  };
  using Entries = std::pmr::list<Entry>;

  Entries::iterator Find(int32_t id) REQUIRES(mutex_);
  void Finish(Entries::iterator entry, int32_t result) REQUIRES(mutex_);

  const std::function<void()> timed_out_;
  base::Mutex mutex_;
  Entries running_ GUARDED_BY(mutex_);
  Entries finished_ GUARDED_BY(mutex_);
};

}  // namespace kro::yn::push
