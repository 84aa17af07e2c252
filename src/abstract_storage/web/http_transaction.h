// Requests to a web service, in contexts of their own: nothing is shared with any other
// transaction, and nothing outlives this one. The process has few such contexts, so a transaction
// is kept no longer than its requests take.
//
//   Init;  SendHttpRequest, SendData ..., ReceiveResponse;  again if need be;  Term
//
// Every request carries a credential, so neither it nor a redirect leaves https. An upload may take
// as long as its length asks for, but no call waits longer than two minutes, and another thread
// ends them all through the StopScope in which the transaction began.
//
// Results are those of the network and of HTTP, and kPlainFailure out of turn.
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
  String body;  // as text: each piece that is read ends at its first zero byte
};

class HttpTransaction {
 public:
  ~HttpTransaction() { Term(); }

  int32_t Init();
  int32_t Term();
  bool initialized() const { return contexts_.http() != 0; }

  // Makes the request, on a new connection. It leaves with the first SendData.
  int32_t SendHttpRequest(const String& url, KroHttpMethods method, const HttpHeaders& headers,
                          uint32_t content_length);
  // The next piece of the body; one call with none where there is no body.
  int32_t SendData(const void* data, uint32_t size);
  // kNoMemory for an answer that the heap has no room for, or of more than 1 MiB.
  int32_t ReceiveResponse(HttpResponse& response);

 private:
  struct Abort {
    void operator()() const { exchange.Abort(); }

    http::Exchange& exchange;
  };
  // An exchange stays aborted, so each Init makes one.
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
