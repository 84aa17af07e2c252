#include "http/redirect/redirect.h"

#include <algorithm>

#include "base/text.h"
#include "http/http_error.h"
#include "http/uri/uri_parts.h"

namespace http {
namespace {

constexpr int32_t kMultipleChoices = 300;
constexpr int32_t kSeeOther = 303;
constexpr int32_t kTemporaryRedirect = 307;

bool IsControl(unsigned char c) { return c < ' ' || c == '\x7f'; }

// Writes each blank as "%20", because a blank ends the URL in the first line of a request.
std::pmr::string WithBlanksEscaped(std::string_view text, std::pmr::memory_resource* memory) {
  std::pmr::string escaped(memory);
  base::WriteAll(escaped, [text](base::ByteWriter& out) {
    for (const char& c : text) out.Text(c == ' ' ? "%20" : std::string_view(&c, 1));
  });
  return escaped;
}

// Sets the path to `folder` and `rest` together, without their dot segments.
void SetPath(std::string_view folder, std::string_view rest, RedirectTarget& target) {
  std::pmr::string joined(target.path.get_allocator());
  if (!(folder.empty() ? rest : folder).starts_with('/')) joined = "/";
  joined.append(folder).append(rest);
  // SweepPath recognises a dot segment only if a "/" follows it.
  if (joined.ends_with("/.") || joined.ends_with("/..")) joined += '/';
  target.path.resize(joined.size());
  target.path.resize(
      static_cast<size_t>(SweepPath(joined, target.path.data()) - target.path.data()));
}

// Resolves a reference that has neither scheme nor host. `uri` is the result of SplitUri for this
// reference. It has the right query, but the wrong path, because SplitUri takes the first part of
// the path for a host.
void ResolveRelative(const RequestHead& from, std::string_view reference, const UriParts& uri,
                     RedirectTarget& target) {
  const std::string_view path = PathAlone(reference);
  const std::string_view old_path = PathAlone(from.path);
  target.query = uri.query;
  if (path.starts_with('/')) {
    SetPath("", path, target);
  } else if (!path.empty()) {
    SetPath(old_path.substr(0, old_path.rfind('/') + 1), path, target);
  } else {
    SetPath("", old_path, target);
    if (uri.query.empty()) {
      target.query.append(from.path.substr(0, from.path.find('#')).substr(old_path.size()));
      target.query.append(from.query);
    }
  }
  target.host = from.host;
  target.port = from.port;
  target.same_origin = true;
  target.same_connection = true;
}

int32_t ResolveAbsolute(const RequestHead& from, const UriParts& uri, RedirectTarget& target) {
  // If no "/" follows the host, its name has a character that SplitUri doesn't know, and only the
  // part before that was taken for the host.
  if (uri.hostname.empty() || !(uri.path.empty() || uri.path.starts_with('/'))) return kBadUri;
  SetPath("", uri.path, target);
  target.query = uri.query;
  const bool same_host = base::EqualIgnoringCase(uri.hostname, from.host);
  target.host = uri.hostname;
  target.port = uri.port;
  if (uri.port == 0) {
    target.port = same_host ? from.port : DefaultPort(target.tls ? "https" : "http");
  }
  target.same_origin = same_host && target.port == from.port && target.tls == from.tls;
  target.same_connection = target.same_origin && (uri.scheme.empty() || !target.tls);
  return 0;
}

}  // namespace

bool IsRedirect(int32_t status) {
  return (status >= kMultipleChoices && status <= kSeeOther) || status == kTemporaryRedirect;
}

KroHttpMethods MethodAfter(int32_t status, KroHttpMethods method) {
  return status == kSeeOther && method != KRO_HTTP_METHOD_HEAD ? KRO_HTTP_METHOD_GET : method;
}

bool IsLocation(std::string_view text) {
  return !text.empty() && std::ranges::none_of(text, IsControl);
}

int32_t ResolveLocation(const RequestHead& from, std::string_view location,
                        RedirectTarget& target) {
  const std::pmr::string escaped =
      WithBlanksEscaped(location, target.path.get_allocator().resource());
  location = escaped;
  UriParts uri;
  if (const int32_t result = SplitUri(location, uri); result < 0) return result;
  target.tls = from.tls;
  if (!uri.scheme.empty()) {
    const int32_t scheme = _kroHttpParseScheme(uri.scheme);
    if (scheme < 0) return scheme;
    target.tls = scheme == 1;
    location.remove_prefix(uri.scheme.size() + 1);
  }
  target.fragment = uri.fragment;
  if (!uri.opaque) return ResolveAbsolute(from, uri, target);
  // "http:g" is relative as well, but only to a URL of that scheme.
  if (target.tls != from.tls) return kBadUri;
  ResolveRelative(from, location, uri, target);
  return 0;
}

KroHttpMethods MethodAtTarget(int32_t status, KroHttpMethods method, const RequestHead& from,
                              const RedirectTarget& target) {
  const bool leaves_tls = from.tls && !target.tls;
  return method == KRO_HTTP_METHOD_POST && leaves_tls && status != kTemporaryRedirect
             ? KRO_HTTP_METHOD_GET
             : method;
}

}  // namespace http
