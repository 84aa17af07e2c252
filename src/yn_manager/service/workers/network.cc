#include "yn_manager/service/workers/network.h"

#include "http/client/http.h"
#include "http/client/http_settings.h"
#include "net/libnet/library.h"
#include "platform/log.h"

namespace KroYnManager {

int32_t Network::Open(int32_t ssl_pool_size, const char* tag, const char* function) {
  int32_t result = 0;
  const auto fail = [&](const char* step, const char* end) {
    platform::Log("[%s\t] %s() %s failed. ret = 0x%08x%s", tag, function, step, result, end);
    Close();
    return result;
  };
  if ((result = kroNetInit()) < 0) return fail("kroNetInit()", " \n");
  result = contexts_.Open("KroYnManagerCore",
                          {.net_pool = 0x4000, .ssl = ssl_pool_size, .http = 0xc000});
  if (result < 0) {
    if (contexts_.net_pool() == 0) return fail("kroYnPoolCreate()", " \n");
    return fail(contexts_.ssl() == 0 ? "kroSslInit()" : "kroHttpInit()", " \n");
  }
  result =
      kroHttpCreateTemplate(contexts_.http(), "YnManager-agent/1.0.0", KRO_HTTP_VERSION_1_1, 0);
  if (result < 0) return fail("kroHttpCreateTemplate", "\n");
  template_ = result;
  result = kroHttpSetCookieEnabled(template_, 0);
  return result < 0 ? fail("kroHttpSetCookieEnabled(FALSE)", "\n") : 0;
}

}  // namespace KroYnManager
