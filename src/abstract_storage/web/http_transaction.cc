#include "abstract_storage/web/http_transaction.h"

#include <chrono>
#include <cstring>

#include "net/libnet/library.h"
#include "platform/log.h"
#include "platform/net/wait_limit.h"

namespace AbstractStorage {
namespace {

constexpr http::WebContexts::Sizes kSizes = {.net_pool = 0x4000, .ssl = 0x4C000, .http = 0xC000};
// The longest answer that is read. The heap's size is not enough as a limit: zero bytes are not
// kept, so an endless run of them would never fill it.
constexpr size_t kLongestBody = 1 << 20;
constexpr std::chrono::minutes kLongestCall(2);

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
    return result;
  }
  work_.emplace();
  return 0;
}

int32_t HttpTransaction::Term() {
  if (!initialized()) return 0;
  work_.reset();
  contexts_.Close();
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
  kroHttpSetHttpsOnly(settings, 1);
  const int32_t connection = kroHttpCreateConnectionWithURL(settings, url.c_str(), 1);
  if (connection < 0) return Logged("kroHttpCreateConnectionWithURL", connection);
  int32_t result = work_->exchange.Adopt(
      kroHttpCreateRequestWithURL(connection, method, url.c_str(), content_length), connection);
  if (result < 0) return Logged("kroHttpCreateRequestWithURL", result);
  for (const auto& [name, value] : headers) {
    result = kroHttpAddRequestHeader(work_->exchange.id(), name.c_str(), value.c_str(),
                                     KRO_HTTP_HEADER_OVERWRITE);
    if (result < 0) return Logged("kroHttpAddRequestHeader", result);
  }
  return 0;
}

int32_t HttpTransaction::SendData(const void* data, uint32_t size) {
  if (!Ready(__func__, __LINE__)) return kPlainFailure;
  const platform::WaitLimit limit(kLongestCall);
  const int32_t result = work_->exchange.Send(data, size);
  if (result < 0 && result != http::kAborted) work_->exchange.RateServer(false);
  return result;
}

int32_t HttpTransaction::ReceiveResponse(HttpResponse& response) {
  if (!Ready(__func__, __LINE__)) return kPlainFailure;
  const platform::WaitLimit limit(kLongestCall);
  http::Exchange& exchange = work_->exchange;
  int32_t result = exchange.GetStatus(&response.status);
  if (result < 0) return Logged("kroHttpGetStatusCode", result);
  exchange.RateServer(response.status < 500);
  char* headers;
  uint32_t size;
  result = kroHttpGetAllResponseHeaders(exchange.id(), &headers, &size);
  if (result < 0) return Logged("kroHttpGetAllResponseHeaders", result);
  return OrNoMemory([&] {
    response.headers.assign(headers, strnlen(headers, size));
    response.body.clear();
    char piece[1499];
    return exchange.ReadBody(piece, {kLongestBody, kNoMemory}, [&](std::string_view text) {
      response.body.append(text.substr(0, text.find('\0')));
      return 0;
    });
  });
}

}  // namespace AbstractStorage
