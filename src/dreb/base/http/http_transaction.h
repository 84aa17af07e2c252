// One request at a time, each on a connection of its own: `create`, headers, `sendRequest`, then
// the response. The server's certificate is checked. Results of the HTTP library pass through.
//
// A transfer may take as long as its length asks for, but no call waits longer than five minutes: a
// server that sends a byte now and then is as good as silent.
//
// It belongs to one thread at a time. Another one ends a request through the token: the call that
// runs, or the next, then gives the library's http::kAborted, and so does every later request.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/buffer.h"
#include "dreb/base/cancel.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/heap.h"
#include "dreb/base/http/http_client.h"
#include "http/client/exchange.h"

namespace oru {

class OruHttpTransaction : public OruHeapObj {
 public:
  // On the shared client. Without one, `create` gives kNotInitialized.
  OruHttpTransaction() : client_(OruHttpClient::m_shared) {}
  explicit OruHttpTransaction(const OruHttpClient& client) : client_(&client) {}
  ~OruHttpTransaction() { destroy(); }
  OruHttpTransaction(const OruHttpTransaction&) = delete;
  OruHttpTransaction& operator=(const OruHttpTransaction&) = delete;

  // Ends the request before. `method` is a name or its beginning; what is neither means GET. The
  // token may be null and lives until `destroy`; kCanceled if it is cancelled already.
  int32_t create(const char* url, const char* method, uint64_t content_length,
                 const OruCancel* cancel);
  int32_t create(const char* url, const char* method, const OruCancel* cancel) {
    return create(url, method, 0, cancel);
  }
  int32_t destroy();

  // In place of a field of that name.
  int32_t setRequestHeader(const char* name, const char* value);
  int32_t setRequestContentLength(uint64_t length);
  // For a request that carries a secret: neither it nor a redirect then goes without TLS.
  int32_t setHttpsOnly(bool on);
  int32_t setAutoRedirect(bool on);
  int32_t getAutoRedirect(bool& on) const;
  // The library never shows a request's socket, so this has nothing to act on. A client's own
  // priority and policy do reach its sockets.
  int32_t setPriorityAndPolicy(int32_t /*priority*/, int32_t /*policy*/) { return 0; }

  // With the next piece of the body. After the last it waits for the response's header.
  int32_t sendRequest(const void* data, uint32_t size);
  // Fills the buffer unless the body ends first. `received` may be null.
  int32_t receiveResponse(void* buffer, uint64_t size, uint32_t* received);
  int32_t receiveResponse(OruBuffer& buffer, uint32_t* received) {
    return receiveResponse(buffer.data(), buffer.size(), received);
  }

  int32_t getStatusCode(int32_t& status) const;
  // `length` stays as it is when the response doesn't tell.
  int32_t getContentLength(uint64_t& length) const;
  int32_t getResponseHeader(const char* name, orustring& value) const;
  int32_t getURL(orustring& url) const;
  // What the server suggests, made harmless, or else the end of the URL.
  int32_t getFileName(orustring& name) const;
  // Both give kNoHeaderValue when the response has nothing usable.
  int32_t getRealm(orustring& realm) const;
  int32_t getMimeType(orustring& type) const;

  int32_t dumpRequestHeaders() const { return kNotSupported; }
  void dumpResponseHeaders() const;

 private:
  static void Abort(void* transaction);

  void Configure();
  orustring CleanParameter(const char* field, std::string_view key) const;

  const OruHttpClient* const client_;
  const OruCancel* cancel_ = nullptr;
  http::Exchange exchange_;
  orustring url_;
};

}  // namespace oru
