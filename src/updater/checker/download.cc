#include "updater/checker/download.h"

#include "net/libnet/library.h"

namespace kro::Updater::Checker {

int32_t Download::Initialize(const char* pool_name, const http::WebContexts::Sizes& sizes,
                             const char* user_agent) {
  constexpr uint32_t kFiveMinutes = 300'000'000;
  if (const int32_t result = kroNetInit()) return result;
  if (const int32_t result = contexts_.Open(pool_name, sizes)) return result;
  template_ = kroHttpCreateTemplate(contexts_.http(), user_agent, KRO_HTTP_VERSION_1_1,
                                    /*proxy_from_system=*/1);
  return template_ < 0 ? template_ : kroHttpSetExchangeTimeOut(template_, kFiveMinutes);
}

}  // namespace kro::Updater::Checker
