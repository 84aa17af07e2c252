#include "yn_push/channel/network.h"

#include <memory>

#include "base/no_destructor.h"
#include "http/client/http_settings.h"
#include "http/client/web_contexts.h"
#include "yn/ynext/panic.h"
#include "yn_manager/bearer/yn_http.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/push_error.h"

namespace kro::yn::push {
namespace {

constexpr http::WebContexts::Sizes kSizes = {.net_pool = 0x4000, .ssl = 0x40000, .http = 0x20000};

struct Network {
  http::WebContexts contexts;
  std::unique_ptr<YnHttpClient> client;
};

Network& TheNetwork() {
  static base::NoDestructor<Network> network;
  return *network;
}

int32_t Open(Network& network) {
  if (const int32_t result = network.contexts.Open("KroYnPushNetPool", kSizes)) return result;
  const KroYnAllocatorEx* const allocator = kroYnPushMemoryGetAllocatorEx();
  network.client.reset(new (*allocator) YnHttpClient(allocator));
  if (network.client == nullptr) return KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  if (const int32_t result = network.client->Init(network.contexts.http()); result < 0) {
    return result;
  }
  // Each request carries a user's access token.
  const int32_t settings = network.client->GetTemplate().GetId();
  const int32_t result = kroHttpSetHttpsOnly(settings, 1);
  // The service needs no cookies, and those of a gateway could fill the requests.
  return result < 0 ? result : kroHttpSetCookieEnabled(settings, 0);
}

int32_t OrAbsent(int32_t id) { return id != 0 ? id : -1; }

}  // namespace

int32_t NetInit() {
  KRO_YN_ASSERT(GetNetMemId() == -1);
  const int32_t result = Open(TheNetwork());
  if (result < 0) NetTerm();
  return result;
}

void NetTerm() {
  TheNetwork().client.reset();
  TheNetwork().contexts.Close();
}

int32_t GetNetMemId() { return OrAbsent(TheNetwork().contexts.net_pool()); }
int32_t GetSslCtxId() { return OrAbsent(TheNetwork().contexts.ssl()); }
int32_t GetHttpCtxId() { return OrAbsent(TheNetwork().contexts.http()); }

YnHttpClient* GetYnHttpClient() {
  YnHttpClient* const client = TheNetwork().client.get();
  KRO_YN_ASSERT(client != 0);
  return client;
}

}  // namespace kro::yn::push
