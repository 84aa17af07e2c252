// The header of a request: everything that is sent before its body.
//
// The functions write into the caller's strings, and use the memory that those strings were created
// with. Unless a comment says otherwise, they fail only with kNoMemory.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <string>
#include <string_view>

#include "http/header/header_list.h"

enum KroHttpMethods : int32_t {
  KRO_HTTP_METHOD_GET = 0,
  KRO_HTTP_METHOD_POST = 1,
  KRO_HTTP_METHOD_HEAD = 2,
  KRO_HTTP_METHOD_OPTIONS = 3,
  KRO_HTTP_METHOD_PUT = 4,
  KRO_HTTP_METHOD_DELETE = 5,
  KRO_HTTP_METHOD_TRACE = 6,
  KRO_HTTP_METHOD_CONNECT = 7,
  KRO_HTTP_METHOD_CUSTOM = 8,
};

// The name and the value of a header line, as kroHttpRequestGetAllHeaders gives them.
struct KroHttpHeaderItem {
  const char* name;
  const char* value;
};

namespace http {

// What the header says about a request and its connection.
struct RequestHead {
  KroHttpMethods method = KRO_HTTP_METHOD_GET;
  std::string_view custom_method;
  bool http_1_0 = false;

  bool tls = false;
  bool proxy = false;  // the connection leads to a proxy, not to the server itself
  bool keep_alive = false;
  std::string_view host;
  uint16_t port = 0;

  std::string_view path;      // "/" is sent if this is empty
  std::string_view query;     // with its "?"
  std::string_view fragment;  // with its "#"

  uint64_t content_length = 0;
  bool chunked = false;  // the body goes out in chunks
  bool accept_gzip = false;
};

// Returns whether a request with that method sends a body.
bool HasBody(KroHttpMethods method);

// Returns whether a proxy reads the header. If the server uses TLS, the proxy reads only the
// CONNECT, which asks for a tunnel to the server, and passes on everything that follows.
bool IsForProxy(const RequestHead& request);

// Returns the method's name, "GET" for example. It is empty for KRO_HTTP_METHOD_CUSTOM, and for a
// number that isn't a method.
std::string_view MethodName(KroHttpMethods method);

// Writes the whole header, including the empty line at its end. The text is empty if the method has
// no name.
int32_t _kroHttpBuildReqHeader(const RequestHead& request, const HeaderList& headers,
                               std::pmr::string& out);

// Writes the "uri" that a Digest answer signs: path, query and fragment, or for a CONNECT the host
// and the port. It is the same with and without a proxy.
int32_t _kroHttpBuildDigestAuthUri(const RequestHead& request, std::pmr::string& out);

// Writes the value of the "Host" line: the host, and the port unless it is the usual one.
int32_t _kroHttpCreateHostHeader(bool tls, std::string_view host, uint16_t port,
                                 std::pmr::string& out);

// Writes the value of the "User-Agent" line. `agent` is the caller's own part, which may be empty;
// `system_version` is the version number of the system software (KroKernelSwVersion).
int32_t _kroHttpCreateUserAgentStr(std::string_view agent, uint32_t system_version,
                                   std::pmr::string& out);

// Lists the header lines of a request. In a first call, `items` is null, and `count` is set to the
// number of lines. The second call fills in that many items. Their texts stay in `headers`, except
// for the content length of a request with a body: that is written to `buffer`, which has `size`
// bytes. If `buffer` is null, `size` is set to a size that is enough for any content length.
//
// Fails with kBufferTooSmall if the content length doesn't fit, and with kBadArgument if there is a
// buffer for it but no size.
int32_t _kroHttpGetAllHeader(const RequestHead& request, const HeaderList& headers,
                             KroHttpHeaderItem* items, uint32_t* count, char* buffer,
                             uint32_t* size);

}  // namespace http
