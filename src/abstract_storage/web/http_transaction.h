// Requests to a web service, in contexts of their own: nothing is shared with any other
// transaction, and nothing outlives this one. The process has few such contexts, so a transaction
// is kept no longer than its requests take.
//
//   Init;  SendHttpRequest, SendData ..., ReceiveResponse;  again if need be;  Term
//
// Results are those of the network and of HTTP, and kPlainFailure out of turn.
#pragma once

#include <cstdint>
#include <map>
#include <utility>

#include "abstract_storage/memory.h"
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
  bool Ready(const char* function, int line) const;
  int32_t ReadBody(String& body);

  http::WebContexts contexts_;
  int32_t request_ = 0;
};

}  // namespace AbstractStorage
