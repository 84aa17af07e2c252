// One HTTP request, from its creation to the last byte of its response:
//
//   Init; headers and time-outs; SendRequest; GetResponseStatusCode;
//   RecvResponse until the body ends
//
// One thread uses the object. Another thread can end a call by cancelling its handle. The call then
// returns the handle's code, and the request can't be used any more.
//
// Results are 0 or negative, and mostly codes of the HTTP library. Before Init has succeeded, calls
// that take a handle or set the content's type or length end the process.
#pragma once

#include <cstdint>

#include "http/client/exchange.h"
#include "yn/ynext/handle/stream.h"
#include "yn/ynext/http/http_template.h"

namespace kro::yn {

class HttpConnectionPool;

class HttpTrans : public StreamReader, public StreamWriter {
 public:
  // Time limits in microseconds. 0 leaves a limit unchanged.
  struct TimeoutParam {
    uint32_t connect;
    uint32_t receive;
    uint32_t send;
  };

  explicit HttpTrans(const KroYnAllocatorEx* allocator) : allocator_(allocator) {}
  ~HttpTrans() override { Destroy(); }
  HttpTrans(const HttpTrans&) = delete;
  HttpTrans& operator=(const HttpTrans&) = delete;

  // Creates a request for a URL, on a connection of its own. `method` is one of KroHttpMethods.
  int32_t Init(const HttpTemplate& tmpl, int32_t method, const char* url, uint64_t content_length);
  // Creates a request for a URL on a connection of `pool`, which has to outlive the request. If
  // `pool` is null, the request gets a connection of its own.
  int32_t Init(const HttpTemplate& tmpl, HttpConnectionPool* pool, int32_t method, const char* url,
               uint64_t content_length);
  // Creates a request for a URL that is given in parts, on a connection of its own.
  int32_t Init(const HttpTemplate& tmpl, int32_t method, const char* scheme, const char* host,
               uint16_t port, const char* path, uint64_t content_length);
  // Creates a request for a URL that is given in parts. `pool` may be null.
  int32_t Init(const HttpTemplate& tmpl, HttpConnectionPool* pool, int32_t method,
               const char* scheme, const char* host, uint16_t port, const char* path,
               uint64_t content_length);
  void Destroy();
  bool IsInit() const { return exchange_.id() != 0; }

  // Sets a header line, in place of all lines with that name.
  int32_t SetRequestHeader(const char* name, const char* value);
  // Adds a header line to those with that name.
  int32_t AddRequestHeader(const char* name, const char* value);
  int32_t SetRequestContentType(const char* type);
  int32_t SetRequestContentLength(uint64_t length);
  int32_t SetTimeout(const TimeoutParam& timeouts);

  // Sends the request. `data` is the next piece of its body, or null if it has none. A long body
  // takes several calls.
  int32_t SendRequest(Handle* handle, const void* data, uint32_t size);
  int32_t GetResponseStatusCode(Handle* handle, int32_t* status);
  // Stores in `known` whether the server has announced the length of the body, and the length
  // itself in `length`.
  int32_t GetResponseContentLength(Handle* handle, bool* known, uint64_t* length);
  // Reads the next piece of the body. `received`, which may be null, gets its size; 0 means that
  // the body has ended. If `buffer` is null or `size` is 0, the call reads and discards the rest of
  // the body, and stores the size of that rest in `received`.
  int32_t RecvResponse(Handle* handle, void* buffer, uint32_t size, uint32_t* received);
  // Reads and discards the rest of the body.
  int32_t SkipResponse(Handle* handle) { return RecvResponse(handle, nullptr, 0, nullptr); }

  // Says whether the response was of any use (http::Exchange::RateServer).
  void RateServer(bool useful) { exchange_.RateServer(useful); }

  int32_t Read(Handle* handle, void* buffer, uint32_t size, uint32_t* read) override;
  int32_t Write(Handle* handle, const void* data, uint32_t size, uint32_t* written) override;

 protected:
  const KroYnAllocatorEx* GetAllocator() const { return allocator_; }

 private:
  int32_t Open(const HttpTemplate& tmpl, HttpConnectionPool* pool, auto connect,
               auto create_request);
  int32_t Call(Handle* handle, auto call);
  int32_t Report(int32_t result);

  const KroYnAllocatorEx* const allocator_;
  // The pool that `connection_` goes back to. Null if the exchange owns the connection.
  HttpConnectionPool* pool_ = nullptr;
  int32_t connection_ = 0;
  http::Exchange exchange_;
};

}  // namespace kro::yn
