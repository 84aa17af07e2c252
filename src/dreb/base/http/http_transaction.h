// An HTTP request and its response: `create`, headers, sendRequest, then the response. The object
// makes one request at a time, each on a connection of its own, and checks the server's
// certificate. Results are those of the HTTP library.
//
// A whole transfer may take as long as it needs, but a single call ends after five minutes, so a
// server that only sends a byte now and then can't block it forever.
//
// An object belongs to one thread at a time. Another thread can end a request through the cancel
// token. In that case, the current call, or the next one if there is none, returns http::kAborted,
// and so does every later request of the object.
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
  // Makes requests through the shared client. If there is none, `create` returns kNotInitialized.
  OruHttpTransaction() : client_(OruHttpClient::m_shared) {}
  explicit OruHttpTransaction(const OruHttpClient& client) : client_(&client) {}
  ~OruHttpTransaction() { destroy(); }
  OruHttpTransaction(const OruHttpTransaction&) = delete;
  OruHttpTransaction& operator=(const OruHttpTransaction&) = delete;

  // Ends the last request and creates a new one. `method` is the name of an HTTP method or the
  // beginning of it; any other text means GET. The token may be null, and has to exist until
  // `destroy`. If it has already been cancelled, the call returns kCanceled.
  int32_t create(const char* url, const char* method, uint64_t content_length,
                 const OruCancel* cancel);
  int32_t create(const char* url, const char* method, const OruCancel* cancel) {
    return create(url, method, 0, cancel);
  }
  int32_t destroy();

  // Replaces an earlier field with the same name.
  int32_t setRequestHeader(const char* name, const char* value);
  int32_t setRequestContentLength(uint64_t length);
  // Keeps a request that carries a secret from being sent without TLS, even after a redirect.
  int32_t setHttpsOnly(bool on);
  int32_t setAutoRedirect(bool on);
  int32_t getAutoRedirect(bool& on) const;
  // Does nothing: the library never shows a request's socket. Use the client's options instead
  // (OruHttpClient::CreateParam).
  int32_t setPriorityAndPolicy(int32_t /*priority*/, int32_t /*policy*/) { return 0; }

  // Sends the next piece of the body. After the last one it waits for the response's header.
  int32_t sendRequest(const void* data, uint32_t size);
  // Fills the buffer unless the body ends first. `received` may be null.
  int32_t receiveResponse(void* buffer, uint64_t size, uint32_t* received);
  int32_t receiveResponse(OruBuffer& buffer, uint32_t* received) {
    return receiveResponse(buffer.data(), buffer.size(), received);
  }

  // Lets the next requests to the same host prefer the server of this one.
  void preferServer() { exchange_.PreferServer(); }
  // Ends what preferServer has begun. If the server wasn't useful, the next requests to the same
  // host prefer another one.
  void rateServer(bool useful) { exchange_.RateServer(useful); }

  int32_t getStatusCode(int32_t& status) const;
  // If the response has no length, `length` is unchanged.
  int32_t getContentLength(uint64_t& length) const;
  int32_t getResponseHeader(const char* name, orustring& value) const;
  int32_t getURL(orustring& url) const;
  // Stores in `name` the file name that the server suggests, without folders or forbidden
  // characters. If there is none, stores the end of the URL.
  int32_t getFileName(orustring& name) const;
  // Returns kNoHeaderValue if the response has no usable realm.
  int32_t getRealm(orustring& realm) const;
  // Returns kNoHeaderValue if the response's type isn't valid.
  int32_t getMimeType(orustring& type) const;

  int32_t dumpRequestHeaders() const { return kNotSupported; }
  // Writes the response's header into the log.
  void dumpResponseHeaders() const;

 private:
  static void abort(void* transaction);

  void configure();
  orustring cleanParameter(const char* field, std::string_view key) const;

  const OruHttpClient* const client_;
  const OruCancel* cancel_ = nullptr;
  http::Exchange exchange_;
  orustring url_;
};

}  // namespace oru
