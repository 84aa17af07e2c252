// The packets that a session has been given to send, from their start to the delivery of their
// results.
//
//   Start -> running -> answer, time-out or failure -> finished -> DeliverFinished
//
// The first result counts. A type that nobody answers is finished when it is sent, and its result
// goes to nobody. Safe from any thread; handlers run under no lock, on the thread that
// delivers.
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
    // `response` is null if there was none.
    virtual void onRequestResult(int32_t request_id, Type type, int32_t result,
                                 const PushPacket* response, const QueryCallback& callback) = 0;

   protected:
    ~ResultHandler() = default;
  };

  bool IsAnswered() const { return type == TYPE_REQUEST_TRANSACTION || type == TYPE_QUERY_REQUEST; }

  Type type = TYPE_REQUEST_TRANSACTION;
  IntrusivePtr<PushPacket> packet = {};
  bool with_token = false;  // that of the packet's user, fetched when it is sent
  ResultHandler* handler = nullptr;
  QueryCallback callback = {};
};

class RequestList {
 public:
  // `timed_out` tells the owner, on the timers' thread, that there is a result to deliver.
  explicit RequestList(std::function<void()> timed_out);

  // Writes a transaction id into the packet of an answered type, and gives it 60 seconds. Throws
  // std::bad_alloc.
  int32_t Start(Request request, int32_t* id) EXCLUDES(mutex_);
  // No result is delivered. False if it has one already, which will be.
  bool Cancel(int32_t id) EXCLUDES(mutex_);

  // Hands a running request's packet out for sending.
  std::optional<Request> TakePacket(int32_t id) EXCLUDES(mutex_);
  // These do nothing where no request is running that they fit.
  void SetSent(int32_t id) EXCLUDES(mutex_);
  void SetResponse(Request::Type type, const IntrusivePtr<PushPacket>& response) EXCLUDES(mutex_);
  void SetError(int32_t id, int32_t error) EXCLUDES(mutex_);
  void SetErrorAll(int32_t error) EXCLUDES(mutex_);

  // In the order in which they finished.
  void DeliverFinished() EXCLUDES(mutex_);

 private:
  // Its end waits for a time-out that is under way, and that takes the lock: an entry is moved to a
  // list on the stack first, and ends there.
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
