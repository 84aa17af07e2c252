#include "http/header/request_header.h"

#include <charconv>
#include <iterator>
#include <new>

#include "base/byte_writer.h"
#include "base/text.h"
#include "http/http_error.h"
#include "http/uri/uri.h"
#include "http/uri/uri_parts.h"

namespace http {
namespace {

constexpr std::string_view kLineEnd = "\r\n";

template <typename Write>
int32_t BuildText(std::pmr::string& out, const Write& write) try {
  base::WriteAll(out, write);
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

void WriteTarget(const RequestHead& request, bool with_host, base::ByteWriter& out) {
  constexpr uint32_t kPlace = KRO_HTTP_URI_HOSTNAME | KRO_HTTP_URI_PORT;
  constexpr uint32_t kResource = KRO_HTTP_URI_PATH | KRO_HTTP_URI_QUERY | KRO_HTTP_URI_FRAGMENT;
  UriParts target;
  target.opaque = true;
  target.hostname = request.host;
  target.port = request.port;
  target.path = request.path.empty() || request.path == " " ? "/" : request.path;
  target.query = request.query;
  target.fragment = request.fragment;
  if (request.method == KRO_HTTP_METHOD_CONNECT) {
    WriteUri(target, kPlace, out);
  } else if (with_host) {
    target.opaque = false;
    target.scheme = "http";
    WriteUri(target, KRO_HTTP_URI_SCHEME | kPlace | kResource, out);
  } else {
    WriteUri(target, kResource, out);
  }
}

// Returns whether a header line is sent with this request. A TLS server never gets the credentials
// for the proxy. A CONNECT, which asks the proxy for a tunnel to a TLS server, has only those
// credentials and the "Host" line.
bool IsSent(const HeaderList::Header& header, const RequestHead& request) {
  const bool credentials = base::EqualIgnoringCase(header.name, "Proxy-Authorization");
  if (request.method == KRO_HTTP_METHOD_CONNECT) {
    return credentials || base::EqualIgnoringCase(header.name, "Host");
  }
  return !credentials || !request.tls;
}

const char* ConnectionField(const RequestHead& request) {
  return IsForProxy(request) ? "Proxy-Connection" : "Connection";
}

const char* ConnectionValue(const RequestHead& request) {
  return request.keep_alive ? "Keep-Alive" : "close";
}

void WriteHeader(const RequestHead& request, const HeaderList& headers, base::ByteWriter& out) {
  const std::string_view method =
      request.method == KRO_HTTP_METHOD_CUSTOM ? request.custom_method : MethodName(request.method);
  if (method.empty()) return;
  out.Text(method, " ");
  WriteTarget(request, IsForProxy(request), out);
  out.Text(request.http_1_0 ? " HTTP/1.0" : " HTTP/1.1", kLineEnd);
  for (const HeaderList::Header& header : headers) {
    if (IsSent(header, request)) out.Text(header.name, ": ", header.value, kLineEnd);
  }
  out.Text(ConnectionField(request), ": ", ConnectionValue(request), kLineEnd);
  if (HasBody(request.method) && !request.chunked) {
    out.Text("Content-Length: ");
    out.Decimal(request.content_length);
    out.Text(kLineEnd);
  }
  if (request.chunked) out.Text("Transfer-Encoding: chunked", kLineEnd);
  if (request.accept_gzip) out.Text("Accept-Encoding: gzip", kLineEnd);
  out.Text(kLineEnd);
}

}  // namespace

bool HasBody(KroHttpMethods method) {
  return method == KRO_HTTP_METHOD_POST || method == KRO_HTTP_METHOD_PUT ||
         method == KRO_HTTP_METHOD_DELETE || method == KRO_HTTP_METHOD_CUSTOM;
}

bool IsForProxy(const RequestHead& request) {
  return request.proxy && (!request.tls || request.method == KRO_HTTP_METHOD_CONNECT);
}

std::string_view MethodName(KroHttpMethods method) {
  constexpr std::string_view kNames[] = {"GET", "POST",   "HEAD",  "OPTIONS",
                                         "PUT", "DELETE", "TRACE", "CONNECT"};
  const auto number = static_cast<size_t>(method);
  return number < std::size(kNames) ? kNames[number] : std::string_view();
}

int32_t _kroHttpBuildReqHeader(const RequestHead& request, const HeaderList& headers,
                               std::pmr::string& out) {
  return BuildText(out, [&](base::ByteWriter& writer) { WriteHeader(request, headers, writer); });
}

int32_t _kroHttpBuildDigestAuthUri(const RequestHead& request, std::pmr::string& out) {
  return BuildText(out, [&](base::ByteWriter& writer) { WriteTarget(request, false, writer); });
}

int32_t _kroHttpCreateHostHeader(bool tls, std::string_view host, uint16_t port,
                                 std::pmr::string& out) {
  UriParts place;
  place.opaque = true;
  place.scheme = tls ? "https" : "http";
  place.hostname = host;
  place.port = port;
  return BuildText(out, [&](base::ByteWriter& writer) {
    WriteUri(place, KRO_HTTP_URI_HOSTNAME | KRO_HTTP_URI_PORT, writer);
  });
}

int32_t _kroHttpCreateUserAgentStr(std::string_view agent, uint32_t system_version,
                                   std::pmr::string& out) {
  // Each byte of the version has two decimal digits: 0x09150000 is 9.15.
  const uint32_t major = (system_version >> 28) * 10 + (system_version >> 24 & 15);
  const uint32_t minor_tens = system_version >> 20 & 15;
  const uint32_t minor_ones = system_version >> 16 & 15;
  return BuildText(out, [&](base::ByteWriter& writer) {
    if (!agent.empty()) writer.Text(agent, " ");
    writer.Text("libhttp/");
    writer.Decimal(major);
    writer.Text(".");
    writer.Decimal(minor_tens);
    writer.Decimal(minor_ones);
    writer.Text(" (Varnholt)");
  });
}

int32_t _kroHttpGetAllHeader(const RequestHead& request, const HeaderList& headers,
                             KroHttpHeaderItem* items, uint32_t* count, char* buffer,
                             uint32_t* size) {
  uint32_t listed = 0;
  const auto list = [&](const char* name, const char* value) {
    if (items != nullptr) items[listed] = {name, value};
    listed++;
  };
  for (const HeaderList::Header& header : headers) list(header.name.c_str(), header.value.c_str());
  list(ConnectionField(request), ConnectionValue(request));
  if (HasBody(request.method) && request.method != KRO_HTTP_METHOD_CUSTOM) {
    constexpr uint32_t kLongestLength = 21;
    if (buffer == nullptr) {
      if (size != nullptr) *size = kLongestLength;
    } else {
      if (size == nullptr) return kBadArgument;
      const auto written = std::to_chars(buffer, buffer + *size, request.content_length);
      if (written.ptr == buffer + *size) return kBufferTooSmall;
      *written.ptr = '\0';
    }
    list("Content-Length", buffer);
  }
  if (request.accept_gzip) list("Accept-Encoding: ", "gzip");
  if (count != nullptr) *count = listed;
  return 0;
}

}  // namespace http
