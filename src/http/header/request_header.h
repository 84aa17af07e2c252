// The header of a request: everything that it says before its body.
//
// The functions write into strings that the caller has made, in the memory that those were made
// with. They fail only with kNoMemory, unless they say otherwise.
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

// What the header says of a request and its connection.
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

// Whether a request with that method sends a body.
bool HasBody(KroHttpMethods method);

// Whether the proxy reads the header. If the server speaks TLS, the proxy only reads the CONNECT
// that opens the way to it, and passes on all that follows.
bool IsForProxy(const RequestHead& request);

// Returns the method's name, "GET" for example. It is empty for KRO_HTTP_METHOD_CUSTOM, and for a
// number that isn't a method.
std::string_view MethodName(KroHttpMethods method);

// Writes the whole header, up to the empty line. The text is empty if the method has no name.
int32_t _kroHttpBuildReqHeader(const RequestHead& request, const HeaderList& headers,
                               std::pmr::string& out);

// Writes what a Digest answer signs as its "uri": path, query and fragment. It is the same with and
// without a proxy.
int32_t _kroHttpBuildDigestAuthUri(const RequestHead& request, std::pmr::string& out);

// Writes the value of the "Host" line: the host, and the port unless that is the usual one.
int32_t _kroHttpCreateHostHeader(bool tls, std::string_view host, uint16_t port,
                                 std::pmr::string& out);

// Writes the value of the "User-Agent" line. `agent` is the caller's own part, which may be empty;
// `system_version` is the version number of the system software (KroKernelSwVersion).
int32_t _kroHttpCreateUserAgentStr(std::string_view agent, uint32_t system_version,
                                   std::pmr::string& out);

// Lists the header lines of a request. The caller first learns how many there are, by a call with
// `items` null, and then gives that many items. Their texts lie in `headers`, except for the
// content length of a request with a body: that is written to `buffer`, which has `size` bytes.
// With `buffer` null, `size` receives how many bytes are enough for any length.
//
// Fails with kBufferTooSmall if the content length doesn't fit, and with kBadArgument if there is a
// buffer for it but no size.
int32_t _kroHttpGetAllHeader(const RequestHead& request, const HeaderList& headers,
                             KroHttpHeaderItem* items, uint32_t* count, char* buffer,
                             uint32_t* size);

}  // namespace http
