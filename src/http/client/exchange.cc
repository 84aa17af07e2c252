#include "http/client/exchange.h"

#include <utility>

#include "http/http_error.h"

namespace http {

int32_t Exchange::Open(int32_t template_id, int32_t method, const char* url,
                       uint64_t content_length, bool keep_alive) {
  const int32_t connection = kroHttpCreateConnectionWithURL(template_id, url, keep_alive);
  if (connection < 0) {
    Close();
    return connection;
  }
  return Adopt(kroHttpCreateRequestWithURL(connection, method, url, content_length), connection);
}

int32_t Exchange::Adopt(int32_t request, int32_t connection) {
  Close();
  connection_ = connection;
  if (request < 0) return request;
  // A permanent redirect may come from a login page, or from a gateway while the server is being
  // repaired. If it were remembered, a service that runs for weeks would never reach the server
  // again.
  kroHttpSetRedirectCacheEnabled(request, 0);
  base::Lock hold(lock_);
  request_ = request;
  if (aborted_) kroHttpAbortRequest(request);
  return 0;
}

void Exchange::Close() {
  int32_t request;
  {
    base::Lock hold(lock_);
    request = std::exchange(request_, 0);
  }
  if (request != 0) kroHttpDeleteRequest(request);
  if (connection_ != 0) kroHttpDeleteConnection(std::exchange(connection_, 0));
}

int32_t Exchange::GetField(const char* name, std::string_view* value) const {
  char* header;
  uint32_t size;
  const char* text;
  uint32_t length;
  int32_t result = kroHttpGetAllResponseHeaders(request_, &header, &size);
  if (result >= 0) result = kroHttpParseResponseHeader(header, size, name, &text, &length);
  if (result < 0) return result;
  *value = {text, length};
  return 0;
}

void Exchange::Abort() {
  base::Lock hold(lock_);
  aborted_ = true;
  if (request_ != 0) kroHttpAbortRequest(request_);
}

}  // namespace http
