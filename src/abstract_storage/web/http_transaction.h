// A transaction makes requests to a web service. It has a network pool and contexts of its own and
// shares nothing with other transactions. The process can have only a few such pools, so a
// transaction should end as soon as its requests are done.
//
//   Init;  for each request: SendHttpRequest, SendData ..., ReceiveResponse;  Term
//
// Every request carries a credential, so a request or a redirect to an address without https fails.
// A single call waits for two minutes at most, but an upload may take as many calls as it needs.
// Another thread can end the requests through the StopScope in which Init was called
// (stop_scope.h).
//
// The functions return the codes of the network and of HTTP, and kPlainFailure if they are called
// in the wrong order.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <stop_token>
#include <utility>

#include "abstract_storage/memory.h"
#include "abstract_storage/stop_scope.h"
#include "http/client/exchange.h"
#include "http/client/web_contexts.h"
#include "http/header/request_header.h"

namespace AbstractStorage {

using HttpHeaders =
    std::map<String, String, std::less<>, StlAlloc<std::pair<const String, String>>>;

struct HttpResponse {
  int32_t status = 0;
  String headers;
  // Only for text: bytes that follow a zero byte may be missing.
  String body;
};

class HttpTransaction {
 public:
  ~HttpTransaction() { Term(); }

  int32_t Init();
  int32_t Term();
  bool initialized() const { return contexts_.http() != 0; }

  // Makes a request on a new connection. Nothing is sent before the first SendData.
  int32_t SendHttpRequest(const String& url, KroHttpMethods method, const HttpHeaders& headers,
                          uint32_t content_length);
  // Sends the next piece of the body. For a request without a body it must be called once, with a
  // size of 0.
  int32_t SendData(const void* data, uint32_t size);
  // Receives the answer. Returns kNoMemory if there is no memory for it, or if it is longer than 1
  // MiB.
  int32_t ReceiveResponse(HttpResponse& response);

 private:
  struct Abort {
    void operator()() const { exchange.Abort(); }

    http::Exchange& exchange;
  };
  // The request, and what aborts it when the StopScope is stopped. Each Init makes a new one,
  // because an aborted exchange can't be used again.
  struct Work {
    Work() : on_stop(StopScope::Current(), Abort{exchange}) {}

    http::Exchange exchange;
    std::stop_callback<Abort> on_stop;
  };

  bool Ready(const char* function, int line) const;

  http::WebContexts contexts_;
  std::optional<Work> work_;
};

}  // namespace AbstractStorage
