// One HTTP request, from its making to the last byte of its response:
//
//   Init; headers and time-outs; SendRequest; GetResponseStatusCode; RecvResponse until 0 bytes
//
// For one thread. Another one ends a call by cancelling its handle: the call returns that code, and
// the request is aborted for good. Results are 0 or negative, mostly the HTTP library's. The calls
// that take a handle, and those for the content, are fatal without Init.
#pragma once

#include <cstdint>

#include "http/client/exchange.h"
#include "yn/ynext/handle/stream.h"
#include "yn/ynext/http/http_template.h"

namespace kro::yn {

class HttpConnectionPool;

class HttpTrans : public StreamReader, public StreamWriter {
 public:
  // Microseconds; 0 leaves one as it is. `exchange` is for all of it, from the first send to the
  // last byte of the response.
  struct TimeoutParam {
    uint32_t connect;
    uint32_t receive;
    uint32_t send;
    uint32_t exchange = 0;
  };

  explicit HttpTrans(const KroYnAllocatorEx* allocator) : allocator_(allocator) {}
  ~HttpTrans() override { Destroy(); }
  HttpTrans(const HttpTrans&) = delete;
  HttpTrans& operator=(const HttpTrans&) = delete;

  // On a connection of its own, unless there is a pool, which then outlives the request. `method`
  // is a KroHttpMethods.
  int32_t Init(const HttpTemplate& tmpl, int32_t method, const char* url, uint64_t content_length);
  int32_t Init(const HttpTemplate& tmpl, HttpConnectionPool* pool, int32_t method, const char* url,
               uint64_t content_length);
  int32_t Init(const HttpTemplate& tmpl, int32_t method, const char* scheme, const char* host,
               uint16_t port, const char* path, uint64_t content_length);
  int32_t Init(const HttpTemplate& tmpl, HttpConnectionPool* pool, int32_t method,
               const char* scheme, const char* host, uint16_t port, const char* path,
               uint64_t content_length);
  void Destroy();
  bool IsInit() const { return exchange_.id() != 0; }

  // In place of the lines of that name; beside them.
  int32_t SetRequestHeader(const char* name, const char* value);
  int32_t AddRequestHeader(const char* name, const char* value);
  int32_t SetRequestContentType(const char* type);
  int32_t SetRequestContentLength(uint64_t length);
  int32_t SetTimeout(const TimeoutParam& timeouts);

  // With the next piece of the body, or null.
  int32_t SendRequest(Handle* handle, const void* data, uint32_t size);
  int32_t GetResponseStatusCode(Handle* handle, int32_t* status);
  int32_t GetResponseContentLength(Handle* handle, bool* known, uint64_t* length);
  // One read. Without a buffer or a size, the rest of the body is read, counted and dropped.
  // `received` may be null.
  int32_t RecvResponse(Handle* handle, void* buffer, uint32_t size, uint32_t* received);
  int32_t SkipResponse(Handle* handle) { return RecvResponse(handle, nullptr, 0, nullptr); }

  int32_t Read(Handle* handle, void* buffer, uint32_t size, uint32_t* read) override;
  int32_t Write(Handle* handle, const void* data, uint32_t size, uint32_t* written) override;

 protected:
  const KroYnAllocatorEx* allocator() const { return allocator_; }

 private:
  int32_t Open(const HttpTemplate& tmpl, HttpConnectionPool* pool, auto connect,
               auto create_request);
  int32_t Call(Handle* handle, auto call);
  int32_t Report(int32_t result);

  const KroYnAllocatorEx* const allocator_;
  // Null if the exchange owns its connection.
  HttpConnectionPool* pool_ = nullptr;
  int32_t connection_ = 0;
  http::Exchange exchange_;
};

}  // namespace kro::yn
