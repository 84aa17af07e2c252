// One request with a connection of its own, from its making to the last byte of the answer.
// Services make their requests through it:
//
//   http::Exchange exchange;
//   int32_t result = exchange.Open(template_id, KRO_HTTP_METHOD_GET, url);
//   if (result >= 0) result = exchange.Send();
//   if (result >= 0) result = exchange.ReadBody(buffer, {kLongestAnswer, kAnswerTooLong}, take);
//
// The template says how long all of that may take (kroHttpSetExchangeTimeOut) and whether only
// servers with TLS are allowed (kroHttpSetHttpsOnly).
//
// One thread makes all calls; only Abort is for any thread. Results are those of http.h.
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

  // Makes a request and its connection, after closing an earlier one. Nothing is sent yet, so the
  // caller can still change the settings and header lines of id().
  int32_t Open(int32_t template_id, int32_t method, const char* url, uint64_t content_length = 0,
               bool keep_alive = false);

  // Takes over a request that the caller has made with the calls of http.h. `connection` is deleted
  // with it, unless it is 0. `request` may be what the call that makes it has returned: if that is
  // a failure, Adopt returns it.
  int32_t Adopt(int32_t request, int32_t connection);

  // Deletes the request and its connection.
  void Close() EXCLUDES(lock_);

  // The request's id for the calls of http.h; 0 if there is none.
  int32_t id() const { return request_; }

  // Sends the request with the next piece of its body. After the last piece it waits for the header
  // of the answer.
  int32_t Send(const void* data = nullptr, uint32_t size = 0) {
    return kroHttpSendRequest(request_, data, size);
  }

  int32_t GetStatus(int32_t* status) const { return kroHttpGetStatusCode(request_, status); }

  // Gives the value of a line in the answer's header, or fails with kNoSuchField. The value lives
  // as long as the request.
  int32_t GetField(const char* name, std::string_view* value) const;

  // Fills the buffer, unless the body ends first, and returns the number of bytes.
  int32_t Read(void* buffer, uint32_t size) { return kroHttpReadData(request_, buffer, size); }

  // The longest body that ReadBody takes, and what it returns if the body is longer.
  struct BodyLimit {
    uint64_t size;
    int32_t error;
  };

  // Reads the body to its end, and hands it to `take(std::string_view)` piece by piece. If that
  // returns a failure, so does ReadBody, at once.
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

  // Ends the exchange for good, from any thread. The running call fails with kAborted, and so does
  // every later one, also after another Open.
  void Abort() EXCLUDES(lock_);

 private:
  int32_t connection_ = 0;
  // Changed only by the owner's thread, under the lock. So that thread reads it without the lock,
  // and Abort with it.
  int32_t request_ = 0;
  base::Mutex lock_;
  bool aborted_ GUARDED_BY(lock_) = false;
};

}  // namespace http
