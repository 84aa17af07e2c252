// One request with its connection, from its making to the last byte of the answer. Services make
// their requests through it:
//
//   http::Exchange exchange;
//   int32_t result = exchange.Open(template_id, KRO_HTTP_METHOD_GET, url);
//   if (result >= 0) result = exchange.Send();
//   if (result >= 0) result = exchange.ReadBody(buffer, {kLongestAnswer, kAnswerTooLong}, take);
//
// How long all of that may take, and whether it has to stay on https, are settings of the template
// (kroHttpSetExchangeTimeOut, kroHttpSetHttpsOnly).
//
// One thread makes the calls; only Abort is for any thread. Results are those of http.h.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "base/mutex.h"
#include "http/client/http.h"

namespace http {

class Exchange {
 public:
  Exchange() = default;
  ~Exchange() { Close(); }
  Exchange(const Exchange&) = delete;
  Exchange& operator=(const Exchange&) = delete;

  // Makes a request on a connection of its own. What was open before is closed first. Nothing is
  // sent yet, so headers and settings can still be given to id().
  int32_t Open(int32_t template_id, int32_t method, const char* url, uint64_t content_length = 0,
               bool keep_alive = false);
  // Takes over a request that the caller has made, or passes its failure on. The connection is
  // deleted with the request, unless it is 0.
  int32_t Adopt(int32_t request, int32_t connection);
  // Deletes the request. An exchange that is not over takes its socket with it.
  void Close() EXCLUDES(lock_);

  // The request's id for the calls of http.h; 0 if there is none.
  int32_t id() const { return request_; }

  // Sends the request with the next piece of its body. After the last piece it waits for the header
  // of the answer.
  int32_t Send(const void* data = nullptr, uint32_t size = 0) {
    return kroHttpSendRequest(request_, data, size);
  }
  int32_t GetStatus(int32_t* status) const { return kroHttpGetStatusCode(request_, status); }
  // Finds a line of the answer's header; kNoSuchField without one. The value lives as long as the
  // request.
  int32_t GetField(const char* name, std::string_view* value) const;

  // Fills the buffer, unless the body ends first, and returns the number of bytes.
  int32_t Read(void* buffer, uint32_t size) { return kroHttpReadData(request_, buffer, size); }

  // What ReadBody gives for a body that is longer than the caller wants.
  struct BodyLimit {
    uint64_t size;
    int32_t error;
  };
  // Gives the body to `take(std::string_view)` piece by piece, until that returns a failure.
  int32_t ReadBody(std::span<char> buffer, BodyLimit limit, auto take) {
    // A short read is not the end: it also comes before the failure of a body that was cut.
    for (uint64_t total = 0;;) {
      const int32_t size = Read(buffer.data(), static_cast<uint32_t>(buffer.size()));
      if (size <= 0) return size;
      if ((total += size) > limit.size) return limit.error;
      const int32_t result = take(std::string_view(buffer.data(), size));
      if (result < 0) return result;
    }
  }

  // From any thread: the running call fails with kAborted, and so does every later one, also on
  // requests that are opened afterwards.
  void Abort() EXCLUDES(lock_);

 private:
  // Only the owner's thread changes the two ids, and the request's under the lock.
  int32_t connection_ = 0;
  int32_t request_ = 0;
  base::Mutex lock_;
  bool aborted_ GUARDED_BY(lock_) = false;
};

}  // namespace http
