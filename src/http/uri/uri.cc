#include "http/uri/uri.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "base/text.h"
#include "http/http_error.h"
#include "http/uri/uri_parts.h"

namespace {

using http::UriParts;

// The texts of a URL in the order in which they are stored in the caller's memory.
constexpr struct {
  const char* KroHttpUriElement::*stored;
  std::string_view UriParts::*part;
} kTexts[] = {{&KroHttpUriElement::scheme, &UriParts::scheme},
              {&KroHttpUriElement::username, &UriParts::username},
              {&KroHttpUriElement::password, &UriParts::password},
              {&KroHttpUriElement::hostname, &UriParts::hostname},
              {&KroHttpUriElement::path, &UriParts::path},
              {&KroHttpUriElement::query, &UriParts::query},
              {&KroHttpUriElement::fragment, &UriParts::fragment}};

std::string_view OrEmpty(const char* text) { return text != nullptr ? text : ""; }

size_t PoolSize(const UriParts& uri) {
  size_t size = 0;
  for (const auto& text : kTexts) size += (uri.*text.part).size() + 1;
  return size;
}

// A caller's memory that is filled with texts, each with its NUL.
class TextPool {
 public:
  TextPool(void* memory, size_t size) : next_(static_cast<char*>(memory)), left_(size) {}

  // Copies a text to the memory. Returns the copy, or null if there is not enough room left.
  char* Store(std::string_view text) {
    if (text.size() >= left_) return nullptr;
    char* const stored = next_;
    next_ = std::ranges::copy(text, next_).out;
    *next_++ = '\0';
    left_ -= text.size() + 1;
    return stored;
  }

 private:
  char* next_;
  size_t left_;
};

// Writes `path` up to its last "/", or all of it and a "/". Returns the end.
char* WriteFolder(std::string_view path, char* out) {
  char* const end = http::SweepPath(path, out);
  const size_t slash = std::string_view(out, end).rfind('/');
  if (slash != std::string_view::npos) return out + slash + 1;
  *end = '/';
  return end + 1;
}

}  // namespace

int32_t kroHttpUriParse(KroHttpUriElement* element, const char* in, void* pool, size_t* required,
                        size_t pool_size) {
  const bool stores = element != nullptr && pool != nullptr;
  if (!stores && required == nullptr) return http::kBadArgument;
  if (stores) *element = {};
  if (in == nullptr) return http::kBadUri;
  UriParts uri;
  if (const int32_t result = http::SplitUri(in, uri); result != 0) return result;
  if (required != nullptr) *required = PoolSize(uri);
  if (!stores) return 0;

  element->opaque = uri.opaque;
  element->port = uri.port;
  TextPool texts(pool, pool_size);
  for (const auto& text : kTexts) {
    char* const stored = texts.Store(uri.*text.part);
    if (stored == nullptr) return http::kNoMemory;
    if (text.part == &UriParts::path) *http::SweepPath(uri.path, stored) = '\0';
    element->*text.stored = stored;
  }
  return 0;
}

int32_t kroHttpUriBuild(char* out, size_t* required, size_t size, const KroHttpUriElement* element,
                        uint32_t parts) {
  if (out == nullptr && required == nullptr) return http::kBadArgument;
  if (element == nullptr) return http::kBadUri;
  UriParts uri;
  uri.opaque = element->opaque == 1;
  uri.port = element->port;
  for (const auto& text : kTexts) uri.*text.part = OrEmpty(element->*text.stored);
  base::ByteWriter measure;
  http::WriteUri(uri, parts, measure);
  const size_t needed = measure.size() + 1;
  if (required != nullptr) *required = needed;
  if (out == nullptr) return 0;
  if (size < needed) return http::kNoMemory;
  base::ByteWriter writer(std::span(out, size));
  http::WriteUri(uri, parts, writer);
  out[writer.size()] = '\0';
  return 0;
}

int32_t kroHttpUriSweepPath(char* out, const char* in, size_t size) {
  if (size == 0) return 0;
  if (out == nullptr || in == nullptr) return http::kBadArgument;
  *http::SweepPath(base::FieldText({in, size - 1}), out) = '\0';
  return 0;
}

int32_t kroHttpUriMerge(char* out, const char* base, const char* relative, size_t* required,
                        size_t size, uint32_t option) {
  if (option != 0 || base == nullptr || relative == nullptr) return http::kBadArgument;
  const std::string_view reference(relative);
  UriParts target;
  if (const int32_t result = http::SplitUri(reference, target); result != 0) return result;
  UriParts uri;
  if (const int32_t result = http::SplitUri(base, uri); result != 0) return result;

  const size_t needed = PoolSize(uri) + 2 * (std::strlen(base) + reference.size()) + 2;
  if (required != nullptr) *required = needed;
  if (out == nullptr) return 0;
  if (size < needed) return http::kNoMemory;
  if (target.opaque) {
    constexpr uint32_t kPlace = KRO_HTTP_URI_SCHEME | KRO_HTTP_URI_USERNAME |
                                KRO_HTTP_URI_PASSWORD | KRO_HTTP_URI_HOSTNAME | KRO_HTTP_URI_PORT;
    base::ByteWriter writer(std::span(out, size));
    http::WriteUri(uri, kPlace, writer);
    out += writer.size();
    if (!reference.starts_with('/')) out = WriteFolder(uri.path, out);
  } else if (required != nullptr) {
    *required = reference.size() + 1;
  }
  *std::ranges::copy(reference, out).out = '\0';
  return 0;
}

int32_t kroHttpUriCopy(KroHttpUriElement* element, const KroHttpUriElement* source, void* pool,
                       size_t pool_size, size_t* required) {
  const bool stores = element != nullptr && pool != nullptr;
  if (!stores && required == nullptr) return http::kBadArgument;
  if (source == nullptr) return http::kBadUri;
  constexpr const char* KroHttpUriElement::*kCopied[] = {
      &KroHttpUriElement::scheme, &KroHttpUriElement::hostname, &KroHttpUriElement::path,
      &KroHttpUriElement::username, &KroHttpUriElement::password};
  size_t needed = 0;
  for (const auto text : kCopied) needed += OrEmpty(source->*text).size() + 1;
  if (required != nullptr) *required = needed;
  if (!stores) return 0;

  *element = {};
  std::memset(pool, 0, pool_size);
  if (pool_size < needed) return http::kNoMemory;
  TextPool texts(pool, pool_size);
  for (const auto text : kCopied) element->*text = texts.Store(OrEmpty(source->*text));
  element->port = source->port;
  return 0;
}
