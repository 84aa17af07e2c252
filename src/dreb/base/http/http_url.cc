#include "dreb/base/http/http_url.h"

#include <string_view>

#include "base/hex.h"
#include "base/percent.h"
#include "common_lib/frame/no_memory.h"
#include "dreb/base/dreb_error.h"
#include "http/uri/uri.h"

namespace oru {
namespace {

const char* OrNull(const orustring& text) { return text.empty() ? nullptr : text.c_str(); }

}  // namespace

orustring OruHttpUrl::encode(const char* text) {
  orustring encoded;
  if (text == nullptr) return encoded;
  base::WriteAll(encoded, [&](base::ByteWriter& out) { base::WritePercentEncoded(out, text); });
  return encoded;
}

orustring OruHttpUrl::decode(const char* text) {
  orustring decoded;
  for (std::string_view rest = text != nullptr ? text : ""; !rest.empty();) {
    uint8_t byte;
    const bool escaped = rest[0] == '%' && base::FromHex(rest.substr(1, 2), {&byte, 1});
    decoded += escaped ? static_cast<char>(byte) : rest[0];
    rest.remove_prefix(escaped ? 3 : 1);
  }
  return decoded;
}

orustring OruHttpUrl::AddQuery(std::string_view url, std::string_view query) {
  orustring whole(url);
  whole += query;
  if (!query.empty() && url.find('?') != url.npos) whole[url.size()] = '&';
  return whole;
}

int32_t OruHttpUri::Parse(const orustring& uri, OruHttpUriElement& element) {
  return frame::OrNoMemory(kNoMemory, [&] {
    size_t size;
    int32_t result = kroHttpUriParse(nullptr, uri.c_str(), nullptr, &size, 0);
    if (result < 0) return result;
    oruvector<char> pool(size);
    KroHttpUriElement parts;
    result = kroHttpUriParse(&parts, uri.c_str(), pool.data(), nullptr, size);
    if (result < 0) return result;
    element = {parts.scheme, parts.username, parts.password, parts.hostname,
               parts.path,   parts.query,    parts.fragment, parts.port};
    return 0;
  });
}

int32_t OruHttpUri::Build(orustring& uri, const OruHttpUriElement& element) {
  const KroHttpUriElement parts = {.opaque = 0,
                                   .scheme = OrNull(element.scheme),
                                   .username = OrNull(element.user_name),
                                   .password = OrNull(element.password),
                                   .hostname = OrNull(element.host),
                                   .path = OrNull(element.path),
                                   .query = OrNull(element.query),
                                   .fragment = OrNull(element.fragment),
                                   .port = element.port,
                                   .reserved = {}};
  return frame::OrNoMemory(kNoMemory, [&] {
    size_t size;
    int32_t result = kroHttpUriBuild(nullptr, &size, 0, &parts, KRO_HTTP_URI_ALL);
    if (result < 0) return result;
    oruvector<char> text(size);
    result = kroHttpUriBuild(text.data(), nullptr, size, &parts, KRO_HTTP_URI_ALL);
    if (result < 0) return result;
    uri = text.data();
    return 0;
  });
}

}  // namespace oru
