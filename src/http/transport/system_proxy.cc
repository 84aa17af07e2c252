#include "http/transport/system_proxy.h"

#include "base/text.h"
#include "http/uri/uri_parts.h"
#include "net/netctl/netctl.h"

namespace http {

int32_t _kroHttpGetProxyInfoFromSystem(SystemProxy& proxy) {
  proxy = {};
  KroNetCtlInfo info = {};
  // Without a connection there are no settings, and therefore no proxy.
  if (kroNetCtlGetInfoHul(KRO_NET_CTL_INFO_PROXY_ENABLED, &info) < 0 || info.number != 1) return 0;

  int32_t result = kroNetCtlGetInfoHul(KRO_NET_CTL_INFO_PROXY_PORT, &proxy.port);
  if (result >= 0) result = kroNetCtlGetInfoHul(KRO_NET_CTL_INFO_PROXY_SERVER, &info);
  if (result < 0) return result;
  base::CopyTerminated(proxy.host, _kroHttpConvertUriToHostname(base::FieldText(info.host_name)));
  proxy.enabled = true;
  return 0;
}

}  // namespace http
