#include "updater/checker/download.h"

#include <algorithm>

#include "net/libnet/library.h"

namespace kro::Updater::Checker {

int32_t Download::Initialize(const char* pool_name, const http::WebContexts::Sizes& sizes,
                             const char* user_agent) {
  if (const int32_t result = kroNetInit()) return result;
  if (const int32_t result = contexts_.Open(pool_name, sizes)) return result;
  template_ = kroHttpCreateTemplate(contexts_.http(), user_agent, KRO_HTTP_VERSION_1_1,
                                    /*proxy_from_system=*/1);
  return std::min(template_, 0);
}

int32_t Download::CreateRequest(const std::string& url, KroHttpMethods method, bool keep_alive) {
  const int32_t connection = kroHttpCreateConnectionWithURL(template_, url.c_str(), keep_alive);
  if (connection < 0) return connection;
  request_ = kroHttpCreateRequestWithURL(connection, method, url.c_str(), 0);
  return std::min(request_, 0);
}

int32_t Download::SendRequest(int32_t* status) {
  const int32_t result = kroHttpSendRequest(request_, nullptr, 0);
  return result < 0 ? result : kroHttpGetStatusCode(request_, status);
}

}  // namespace kro::Updater::Checker
