#include "dreb/base/http/http_client.h"

#include <cstdio>
#include <utility>

#include "base/no_destructor.h"
#include "dreb/base/dreb_error.h"
#include "http/client/http.h"
#include "http/client/web_contexts.h"
#include "net/libnet/address.h"
#include "net/libnet/resolver/resolver.h"
#include "platform/log.h"

namespace oru {
namespace {

constexpr char kNetName[] = "oru_libhttp_net";
constexpr http::WebContexts::Sizes kSizes = {.net_pool = 0x4000, .ssl = 0x80000, .http = 0x80000};

struct Module {
  http::WebContexts contexts;
  int32_t priority = -1;
  int32_t policy = -1;
};

Module& TheModule() {
  static base::NoDestructor<Module> module;
  return *module;
}

void LogFailedStep(const http::WebContexts& contexts, int32_t error) {
  const char* call = contexts.net_pool() == 0 ? "kroNetPoolCreate()"
                     : contexts.ssl() == 0    ? "kroSslInit()"
                                              : "kroHttpInit()";
  platform::Log("[FILE:%s,Line:%d] %s error :[%d] [0x%x]\n", __FILE_NAME__, __LINE__, call, error,
                error);
}

}  // namespace

int32_t OruHttp::init(int32_t priority, int32_t policy) {
  term();
  Module& module = TheModule();
  int32_t result = module.contexts.Open(kNetName, kSizes);
  if (result < 0) {
    LogFailedStep(module.contexts, result);
  } else {
    module.priority = priority;
    module.policy = policy;
    OruHttpClient::m_shared = new OruHttpClient(OruHttpClient::CreateParam(""));
    if (OruHttpClient::m_shared == nullptr) result = kNoMemory;
  }
  if (result < 0) term();
  return result;
}

int32_t OruHttp::term() {
  delete std::exchange(OruHttpClient::m_shared, nullptr);
  TheModule().contexts.Close();
  return 0;
}

int32_t OruHttp::getIpAddress(const orustring& host, const OruCancel& cancel, orustring& address) {
  int32_t resolver = kroNetResolverCreate(kNetName, TheModule().contexts.net_pool(), 0);
  if (resolver < 0) return resolver;
  KroNetInAddr found;
  const OruCancel::Callback abort = [](void* id) {
    kroNetResolverAbort(*static_cast<int32_t*>(id), KRO_NET_RESOLVER_ABORT_FLAG_NTOA_PRESERVATION);
  };
  cancel.AttachCancelCall(abort, &resolver);
  const int32_t result = cancel.IsCanceled()
                             ? kCanceled
                             : kroNetResolverStartNtoa(resolver, host.c_str(), &found, 0, 0, 0);
  cancel.DetachCancelCall(abort, &resolver);
  const int32_t destroyed = kroNetResolverDestroy(resolver);
  if (result < 0) return result;
  char text[16];
  if (kroNetInetNtop(KRO_NET_AF_INET, &found, text, sizeof text) != nullptr) address = text;
  return destroyed;
}

int32_t OruHttp::getDefaultPriority() { return TheModule().priority; }

int32_t OruHttp::getDefaultPolicy() { return TheModule().policy; }

OruHttpClient::OruHttpClient(const CreateParam& param)
    : param_(param),
      template_id_(kroHttpCreateTemplate(TheModule().contexts.http(), param.user_agent.c_str(),
                                         KRO_HTTP_VERSION_1_1, /*proxy_from_system=*/1)) {
  // Otherwise, a gateway could set a new cookie with each answer, until they no longer fit into a
  // request.
  kroHttpSetCookieEnabled(template_id_, 0);
  if (param.priority >= 0) kroHttpSetPriorityOption(template_id_, param.priority);
  if (param.policy >= 0) kroHttpSetPolicyOption(template_id_, param.policy);
}

OruHttpClient::~OruHttpClient() {
  if (template_id_ > 0) kroHttpDeleteTemplate(template_id_);
}

}  // namespace oru
