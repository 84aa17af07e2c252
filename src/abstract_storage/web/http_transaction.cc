#include "abstract_storage/web/http_transaction.h"

#include <cstring>

#include "http/client/http.h"
#include "net/libnet/library.h"
#include "platform/log.h"

namespace AbstractStorage {
namespace {

constexpr http::WebContexts::Sizes kSizes = {.net_pool = 0x4000, .ssl = 0x4C000, .http = 0xC000};
// Zero bytes are dropped, so the heap alone would not stop an endless run of them.
constexpr size_t kLongestBody = 1 << 20;

int32_t Logged(const char* call, int32_t result) {
  if (result < 0) platform::Log("[HttpTransaction]%s() error: 0x%08X\n", call, result);
  return result;
}

}  // namespace

int32_t HttpTransaction::Init() {
  if (initialized()) return kPlainFailure;
  int32_t result = kroNetInit();
  if (result < 0) {
    platform::Log("[HttpTransaction] %s,%d ret=%x\n", __func__, __LINE__, result);
    return result;
  }
  result = contexts_.Open("abstract_storage", kSizes);
  if (result < 0) {
    if (contexts_.net_pool() != 0) Logged(contexts_.ssl() ? "kroHttpInit" : "kroSslInit", result);
    contexts_.Close();
    kroNetTerm();
  }
  return result;
}

int32_t HttpTransaction::Term() {
  if (!initialized()) return 0;
  contexts_.Close();
  request_ = 0;
  return kroNetTerm();
}

bool HttpTransaction::Ready(const char* function, int line) const {
  if (!initialized()) platform::Log("[HttpTransaction] %s,%d NOINIT\n", function, line);
  return initialized();
}

int32_t HttpTransaction::SendHttpRequest(const String& url, KroHttpMethods method,
                                         const HttpHeaders& headers, uint32_t content_length) {
  if (!Ready(__func__, __LINE__)) return kPlainFailure;
  const int32_t settings =
      kroHttpCreateTemplate(contexts_.http(), "AbstractHttp/1.0", KRO_HTTP_VERSION_1_1, 1);
  if (settings < 0) return Logged("kroHttpCreateTemplate", settings);
  const int32_t connection = kroHttpCreateConnectionWithURL(settings, url.c_str(), 1);
  if (connection < 0) return Logged("kroHttpCreateConnectionWithURL", connection);
  request_ = kroHttpCreateRequestWithURL(connection, method, url.c_str(), content_length);
  if (request_ < 0) return Logged("kroHttpCreateRequestWithURL", request_);
  for (const auto& [name, value] : headers) {
    const int32_t result =
        kroHttpAddRequestHeader(request_, name.c_str(), value.c_str(), KRO_HTTP_HEADER_OVERWRITE);
    if (result < 0) return Logged("kroHttpAddRequestHeader", result);
  }
  return 0;
}

int32_t HttpTransaction::SendData(const void* data, uint32_t size) {
  return Ready(__func__, __LINE__) ? kroHttpSendRequest(request_, data, size) : kPlainFailure;
}

int32_t HttpTransaction::ReceiveResponse(HttpResponse& response) {
  if (!Ready(__func__, __LINE__)) return kPlainFailure;
  int32_t result = kroHttpGetStatusCode(request_, &response.status);
  if (result < 0) return Logged("kroHttpGetStatusCode", result);
  char* headers;
  uint32_t size;
  result = kroHttpGetAllResponseHeaders(request_, &headers, &size);
  if (result < 0) return Logged("kroHttpGetAllResponseHeaders", result);
  return OrNoMemory([&] {
    response.headers.assign(headers, strnlen(headers, size));
    return ReadBody(response.body);
  });
}

int32_t HttpTransaction::ReadBody(String& body) {
  body.clear();
  char piece[1499];
  for (size_t total = 0;;) {
    const int32_t size = kroHttpReadData(request_, piece, sizeof piece);
    if (size <= 0) return size;
    if ((total += size) > kLongestBody) return kNoMemory;
    body.append(piece, strnlen(piece, size));
  }
}

}  // namespace AbstractStorage
