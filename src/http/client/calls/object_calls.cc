// The public calls that create, abort and delete templates, connections and requests.

#include <algorithm>
#include <atomic>
#include <initializer_list>
#include <string_view>

#include "http/client/calls/calls.h"
#include "http/client/http.h"
#include "http/uri/uri_parts.h"
#include "system/kernel/process.h"

namespace http {
namespace {

constinit std::atomic<bool> g_accept_gzip = false;

// Returns whether one of the texts has a line end. The texts become a part of a request's header,
// where a line end would begin a line that the caller hasn't asked for.
bool _kroHttpHasCRLF(std::initializer_list<std::string_view> texts) {
  return std::ranges::any_of(
      texts, [](std::string_view text) { return text.find_first_of("\r\n") != text.npos; });
}

int32_t SplitUrl(const char* url, UriParts& parts) {
  return url != nullptr ? SplitUri(url, parts) : kBadUri;
}

std::pmr::string UserAgent(std::string_view agent, std::pmr::memory_resource* memory) {
  // If the version can't be read, the text says 0.00.
  KroKernelSwVersion system = {};
  system.size = sizeof system;
  kroKernelGetSystemSwVersion(&system);
  std::pmr::string value(memory);
  ThrowIfNoMemory(_kroHttpCreateUserAgentStr(agent, system.version, value));
  return value;
}

// Creates a connection. `describe(UriParts&)` fills in its server, or returns a failure.
int32_t createConnection(int32_t template_id, int32_t keep_alive, auto describe) try {
  const ObjectCall call(&Context::templates, template_id);
  if (!call) return call.error();
  UriParts url;
  if (const int32_t result = describe(url); result < 0) return result;
  const int32_t scheme = _kroHttpParseScheme(url.scheme);
  if (scheme < 0) return scheme;
  if (_kroHttpHasCRLF({url.hostname})) return kBadArgument;

  Context& context = call.context();
  const Server server = {.tls = scheme == 1, .host = url.hostname, .port = url.port};
  const auto connection = call->settings.With([&](const KroHttpSettings& inherited) {
    return context.Make<Connection>(context.memory, server, inherited);
  });
  connection->settings.With([&](KroHttpSettings& settings) {
    settings.keep_alive = keep_alive != 0;
    settings.SetCredentials(url.username, url.password);
  });
  return context.connections.Insert(connection);
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

struct Method {
  int32_t number;
  std::string_view custom_name = {};
};

Method methodStr2MethodId(std::string_view name) {
  for (const KroHttpMethods known :
       {KRO_HTTP_METHOD_GET, KRO_HTTP_METHOD_HEAD, KRO_HTTP_METHOD_POST, KRO_HTTP_METHOD_PUT,
        KRO_HTTP_METHOD_TRACE, KRO_HTTP_METHOD_DELETE}) {
    if (name.starts_with(MethodName(known))) return {known};
  }
  return {KRO_HTTP_METHOD_CUSTOM, name};
}

bool IsForCallers(int32_t method) {
  return method >= KRO_HTTP_METHOD_GET && method <= KRO_HTTP_METHOD_CUSTOM &&
         method != KRO_HTTP_METHOD_OPTIONS && method != KRO_HTTP_METHOD_CONNECT;
}

int32_t TakeAsPath(const char* path, UriParts& parts) {
  if (path == nullptr) return kBadArgument;
  parts.path = path;
  return 0;
}

// Gives a new request its id, and returns the id. If the request has inherited an epoll handle from
// its connection, attaches the request to that handle.
int32_t Publish(const std::shared_ptr<Request>& request) {
  base::Lock hold(request->lock);
  const int32_t id = request->context.requests.Insert(request);
  const auto handle = request->settings.epoll.lock();
  const int32_t result = handle ? handle->Attach(id, request->settings.epoll_argument) : 0;
  if (result >= 0) return id;
  request->context.requests.Remove(id);
  return result;
}

// Creates a request for `target`. `read_target` is SplitUrl if `target` is a URL, and TakeAsPath if
// it is a path.
int32_t createRequest(int32_t connection_id, Method method, auto read_target, const char* target,
                      uint64_t content_length) try {
  const ObjectCall call(&Context::connections, connection_id);
  if (!call) return call.error();
  UriParts url;
  if (const int32_t result = read_target(target, url); result < 0) return result;
  if (!IsForCallers(method.number)) return kBadMethod;
  if (_kroHttpHasCRLF(
          {method.custom_name, url.path, url.query, url.fragment, url.username, url.password})) {
    return kBadArgument;
  }

  Context& context = call.context();
  const auto request = context.Make<Request>(context, call.object());
  request->method = static_cast<KroHttpMethods>(method.number);
  request->custom_method = method.custom_name;
  request->content_length = content_length;
  request->SetTarget(url.path, url.query, url.fragment);
  request->settings.SetCredentials(url.username, url.password);
  return Publish(request);
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

// Deletes an id, and then runs `last_word(Object&)` for the object that had this id. The object
// itself is destroyed when the last call on it has returned.
template <typename Object>
int32_t Delete(frame::ObjectList<Object> Context::*list, int32_t id, auto last_word) {
  const ContextCall call(frame::ContextOf(id));
  if (!call) return call.error();
  const std::shared_ptr<Object> object = ((*call).*list).Remove(id);
  if (object == nullptr) return kBadId;
  last_word(*object);
  return 0;
}

int32_t _kroHttpAbortRequest(int32_t id, bool force) {
  // This doesn't take the request's lock, because the call that has to be aborted holds it.
  const ObjectCall call(&Context::requests, id);
  if (!call) return call.error();
  call->Abort(force);
  return 0;
}

}  // namespace
}  // namespace http

using namespace http;

int32_t kroHttpSetDefaultAcceptEncodingGZIPEnabled(int32_t enabled) {
  if (!HasStackForCall()) return kStackTooSmall;
  g_accept_gzip = enabled != 0;
  return 0;
}

int32_t kroHttpCreateTemplate(int32_t context, const char* user_agent, int32_t version,
                              int32_t proxy_from_system) try {
  const ContextCall call(context);
  if (!call) return call.error();
  if (version != KRO_HTTP_VERSION_1_0 && version != KRO_HTTP_VERSION_1_1) return kBadVersion;
  if (user_agent != nullptr && _kroHttpHasCRLF({user_agent})) return kBadArgument;
  const auto made = call->Make<Template>(call->memory);
  const std::pmr::string agent = UserAgent(user_agent != nullptr ? user_agent : "", call->memory);
  made->settings.With([&](KroHttpSettings& settings) {
    settings.http_1_0 = version == KRO_HTTP_VERSION_1_0;
    settings.proxy_from_system = proxy_from_system == 1;
    settings.accept_gzip = g_accept_gzip;
    ThrowIfNoMemory(settings.headers.Add("User-Agent", agent, KRO_HTTP_HEADER_ADD));
  });
  return call->templates.Insert(made);
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t kroHttpCreateConnection(int32_t template_id, const char* host, const char* scheme,
                                uint16_t port, int32_t keep_alive) {
  return createConnection(template_id, keep_alive, [&](UriParts& server) {
    if (host == nullptr || scheme == nullptr) return kBadArgument;
    server.scheme = scheme;
    server.hostname = host;
    server.port = port;
    return 0;
  });
}

int32_t kroHttpCreateConnectionWithURL(int32_t template_id, const char* url, int32_t keep_alive) {
  return createConnection(template_id, keep_alive,
                          [&](UriParts& server) { return SplitUrl(url, server); });
}

int32_t kroHttpCreateRequest(int32_t connection, int32_t method, const char* path,
                             uint64_t content_length) {
  return createRequest(connection, {method}, TakeAsPath, path, content_length);
}

int32_t kroHttpCreateRequestWithURL(int32_t connection, int32_t method, const char* url,
                                    uint64_t content_length) {
  return createRequest(connection, {method}, SplitUrl, url, content_length);
}

int32_t kroHttpCreateRequest2(int32_t connection, const char* method, const char* path,
                              uint64_t content_length) {
  if (method == nullptr || *method == '\0') return kBadArgument;
  return createRequest(connection, methodStr2MethodId(method), TakeAsPath, path, content_length);
}

int32_t kroHttpCreateRequestWithURL2(int32_t connection, const char* method, const char* url,
                                     uint64_t content_length) {
  if (method == nullptr || *method == '\0') return kBadArgument;
  return createRequest(connection, methodStr2MethodId(method), SplitUrl, url, content_length);
}

int32_t kroHttpDeleteTemplate(int32_t template_id) {
  return Delete(&Context::templates, template_id, [](Template&) {});
}

int32_t kroHttpDeleteConnection(int32_t connection) {
  return Delete(&Context::connections, connection, [](Connection& gone) { gone.EndReports(); });
}

int32_t kroHttpDeleteRequest(int32_t request) {
  return Delete(&Context::requests, request, [](Request& gone) { gone.Abort(false); });
}

int32_t kroHttpAbortRequest(int32_t request) { return _kroHttpAbortRequest(request, false); }

int32_t kroHttpAbortRequestForce(int32_t request) { return _kroHttpAbortRequest(request, true); }
