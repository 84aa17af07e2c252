// One request with a connection of its own, from its creation to the last byte of the answer.
// Services make their requests through it:
//
//   http::Exchange exchange;
//   int32_t result = exchange.Open(template_id, KRO_HTTP_METHOD_GET, url);
//   if (result >= 0) result = exchange.Send();
//   if (result >= 0) result = exchange.ReadBody(buffer, {kLongestAnswer, kAnswerTooLong}, take);
//
// The template's settings limit how long the whole exchange may take (kroHttpSetExchangeTimeOut),
// and decide whether only servers with TLS are allowed (kroHttpSetHttpsOnly). Redirects are
// followed, but not remembered for later exchanges.
//
// One thread makes all calls, except for Abort, which any thread may call. Results are those of
// http.h.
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

  // Creates a request and its connection, and closes those of an earlier call. Nothing is sent yet,
  // so the caller can still change the settings and header lines of id().
  int32_t Open(int32_t template_id, int32_t method, const char* url, uint64_t content_length = 0,
               bool keep_alive = false);

  // Takes over a request that the caller has created with the functions of http.h. Close deletes it
  // together with `connection`, which may be 0 if the caller keeps the connection. If `request` is
  // negative, because the request could not be created, Adopt returns it.
  int32_t Adopt(int32_t request, int32_t connection);

  // Deletes the request and its connection.
  void Close() EXCLUDES(lock_);

  // Returns the request's id for the functions of http.h, or 0 if there is no request.
  int32_t id() const { return request_; }

  // Sends the request with the next piece of its body. After the last piece it waits for the header
  // of the answer.
  int32_t Send(const void* data = nullptr, uint32_t size = 0) {
    return kroHttpSendRequest(request_, data, size);
  }

  int32_t GetStatus(int32_t* status) const { return kroHttpGetStatusCode(request_, status); }

  // Reads the value of a line in the answer's header, or fails with kNoSuchField. The value lives
  // as long as the request.
  int32_t GetField(const char* name, std::string_view* value) const;

  // Fills the buffer, unless the body ends first, and returns the number of bytes.
  int32_t Read(void* buffer, uint32_t size) { return kroHttpReadData(request_, buffer, size); }

  // The longest body that ReadBody takes, and what it returns if the body is longer.
  struct BodyLimit {
    uint64_t size;
    int32_t error;
  };

  // Reads the body to its end, and hands it to `take(std::string_view)` piece by piece. If `take`
  // returns a failure, ReadBody stops and returns it.
  int32_t ReadBody(std::span<char> buffer, BodyLimit limit, auto take) {
    // A short read doesn't mean that the body is complete. If the body was cut off, the next read
    // fails.
    for (uint64_t total = 0;;) {
      const int32_t size = Read(buffer.data(), static_cast<uint32_t>(buffer.size()));
      if (size <= 0) return size;
      if ((total += size) > limit.size) return limit.error;
      const int32_t result = take(std::string_view(buffer.data(), size));
      if (result < 0) return result;
    }
  }

  // Says whether the answer was of any use (kroHttpRateServer). If it wasn't, later exchanges with
  // the same host prefer another of its addresses.
  void RateServer(bool useful) { kroHttpRateServer(request_, useful); }

  // Says that the answer was of use, and that later exchanges with the same host should prefer this
  // server (kroHttpPreferServer).
  void PreferServer() { kroHttpPreferServer(request_); }

  // Says that the request was refused, but that another server of the same host might accept it
  // (kroHttpDoubtServer).
  void DoubtServer() { kroHttpDoubtServer(request_); }

  // Ends the exchange for good, from any thread. The running call fails as kroHttpAbortRequest
  // says, and every later one with kAborted, even after another Open.
  void Abort() EXCLUDES(lock_);

 private:
  int32_t connection_ = 0;
  // Changed only by the owner's thread, under the lock. That thread can therefore read it without
  // the lock, and Abort reads it under the lock.
  int32_t request_ = 0;
  base::Mutex lock_;
  bool aborted_ GUARDED_BY(lock_) = false;
};

}  // namespace http
