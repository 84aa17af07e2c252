// What a request says before its body.
//
// Texts go into strings that the caller made, in one allocation of their memory. Results:
// http/http_error.h.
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

// Name and value of a header line, as kroHttpRequestGetAllHeaders hands them out.
struct KroHttpHeaderItem {
  const char* name;
  const char* value;
};

namespace http {

// What a request and its connection are, as far as the header shows it.
struct RequestHead {
  KroHttpMethods method = KRO_HTTP_METHOD_GET;
  std::string_view custom_method;
  bool http_1_0 = false;

  bool tls = false;
  bool proxy = false;  // the connection goes to a proxy
  bool keep_alive = false;
  std::string_view host;
  uint16_t port = 0;

  std::string_view path;      // empty: "/"
  std::string_view query;     // with its "?"
  std::string_view fragment;  // with its "#"

  uint64_t content_length = 0;
  bool chunked = false;  // the body goes out in chunks
  bool accept_gzip = false;
};

bool HasBody(KroHttpMethods method);

// Whether the header is for the proxy: in a tunnel only the request that asks for it is.
bool IsForProxy(const RequestHead& request);

// Empty for a custom method and for what is none.
std::string_view MethodName(KroHttpMethods method);

// The whole header, up to the empty line. Empty when the method is none.
int32_t _kroHttpBuildReqHeader(const RequestHead& request, const HeaderList& headers,
                               std::pmr::string& out);

// The request's target as Digest authentication means it: a proxy does not change it.
int32_t _kroHttpBuildDigestAuthUri(const RequestHead& request, std::pmr::string& out);

// The value of "Host" for a connection.
int32_t _kroHttpCreateHostHeader(bool tls, std::string_view host, uint16_t port,
                                 std::pmr::string& out);

// The value of "User-Agent". `agent` is the caller's own part, or empty; `system_version` is the
// version word of the system software.
int32_t _kroHttpCreateUserAgentStr(std::string_view agent, uint32_t system_version,
                                   std::pmr::string& out);

// Lists the header lines. `items` has room for as many as a call with null counts, and points into
// `headers`. A content length is written to `buffer`, which has `size` bytes; without a buffer
// `size` receives what every length fits in.
int32_t _kroHttpGetAllHeader(const RequestHead& request, const HeaderList& headers,
                             KroHttpHeaderItem* items, uint32_t* count, char* buffer,
                             uint32_t* size);

}  // namespace http
