#include "http/client/http_caches.h"

#include "base/text.h"
#include "http/client/calls/calls.h"
#include "http/cookie/set_cookie.h"
#include "http/uri/uri_parts.h"

using namespace http;

namespace {

// Runs `use(Context&)` and returns its result, or 0 if it has none.
int32_t WithContext(int32_t number, auto use) try {
  const ContextCall call(number);
  return call ? ResultOf(use, *call) : call.error();
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

// Cuts a URL into its parts, takes the dot segments out of its path, and returns the result of
// `use(Context&, const UriParts&)`.
int32_t WithUrl(int32_t number, const char* url, auto use) {
  return WithContext(number, [&](Context& context) {
    UriParts uri;
    if (const int32_t result = SplitUri(url, uri); result < 0) return result;
    std::pmr::string path(uri.path, context.memory);
    uri.path = {path.data(), SweepPath(uri.path, path.data())};
    return use(context, uri);
  });
}

int32_t SetCookieLimit(int32_t number, uint32_t CookieLimits::*limit, uint32_t value) {
  return WithContext(number, [&](Context& context) { context.cookies.SetLimit(limit, value); });
}

template <typename Cache>
int32_t Export(int32_t number, Cache Context::*cache, void* buffer, uint32_t size,
               uint32_t* required) {
  if (buffer == nullptr && required == nullptr) return kBadArgument;
  return WithContext(number, [&](Context& context) {
    size_t used = 0;
    const int32_t result =
        (context.*cache)
            .Export({static_cast<uint8_t*>(buffer), buffer != nullptr ? size : 0}, used);
    if (required != nullptr) *required = static_cast<uint32_t>(used);
    return result;
  });
}

}  // namespace

int32_t kroHttpGetCookie(int32_t number, const char* url, char* buffer, uint32_t size,
                         uint32_t* required) {
  if (url == nullptr || (buffer == nullptr && required == nullptr)) return kBadArgument;
  return WithUrl(number, url, [&](Context& context, const UriParts& uri) {
    std::pmr::string cookies(context.memory);
    const bool tls = base::EqualIgnoringCase(uri.scheme, "https");
    if (!context.cookies.CreateHeader(tls, uri.hostname, uri.path, cookies)) return kNotFound;
    // The size that callers get includes room for a "; " after the last cookie.
    const size_t needed = cookies.size() + sizeof "; ";
    if (required != nullptr) *required = static_cast<uint32_t>(needed);
    if (buffer == nullptr) return 0;
    if (size < needed) return kBufferTooSmall;
    base::CopyTerminated({buffer, needed}, cookies);
    return 0;
  });
}

int32_t kroHttpAddCookie(int32_t number, const char* url, const char* text, uint32_t length) {
  if (url == nullptr || text == nullptr) return kBadArgument;
  return WithUrl(number, url, [&](Context& context, const UriParts& uri) {
    const std::string_view value = length == 0 ? text : base::FieldText({text, length});
    std::pmr::string domain(context.memory);
    const auto cookie = parseCookie(value, uri.hostname, uri.path, domain);
    if (!cookie || !context.cookies.limits().Admit(*cookie)) return kBadArgument;
    context.cookies.Insert(*cookie);
    return 0;
  });
}

int32_t kroHttpGetCookieStats(int32_t number, KroHttpCookieStats* stats) {
  if (stats == nullptr) return kBadArgument;
  return WithContext(number, [&](Context& context) { *stats = context.cookies.stats(); });
}

int32_t kroHttpCookieFlush(int32_t number) {
  return WithContext(number, [](Context& context) { context.cookies.Flush(); });
}

int32_t kroHttpSetCookieTotalMaxSize(int32_t number, uint32_t size) {
  return SetCookieLimit(number, &CookieLimits::total_size, size);
}

int32_t kroHttpSetCookieMaxSize(int32_t number, uint32_t size) {
  return SetCookieLimit(number, &CookieLimits::cookie_size, size);
}

int32_t kroHttpSetCookieMaxNum(int32_t number, uint32_t count) {
  return SetCookieLimit(number, &CookieLimits::number, count);
}

int32_t kroHttpSetCookieMaxNumPerDomain(int32_t number, uint32_t count) {
  return SetCookieLimit(number, &CookieLimits::per_domain, count);
}

int32_t kroHttpCookieExport(int32_t number, void* buffer, uint32_t size, uint32_t* required) {
  return Export(number, &Context::cookies, buffer, size, required);
}

int32_t kroHttpCookieImport(int32_t number, const void* buffer, uint32_t size) {
  if (buffer == nullptr || size == 0) return kBadArgument;
  return WithContext(number, [&](Context& context) {
    context.cookies.Import({static_cast<const uint8_t*>(buffer), size});
  });
}

int32_t kroHttpAuthCacheExport(int32_t number, void* buffer, uint32_t size, uint32_t* required) {
  return Export(number, &Context::credentials, buffer, size, required);
}

int32_t kroHttpAuthCacheImport(int32_t number, const void* buffer, uint32_t size) {
  if (buffer == nullptr || size == 0) return kBadArgument;
  return WithContext(number, [&](Context& context) {
    return context.credentials.Import({static_cast<const uint8_t*>(buffer), size});
  });
}

int32_t kroHttpAuthCacheSetEntryMax(int32_t number, int32_t entry_max) {
  return WithContext(number, [&](Context& context) { context.credentials.SetEntryMax(entry_max); });
}

int32_t kroHttpAuthCacheGetEntryMax(int32_t number, int32_t* entry_max) {
  if (entry_max == nullptr) return kBadArgument;
  return WithContext(number,
                     [&](Context& context) { *entry_max = context.credentials.entry_max(); });
}

int32_t kroHttpAuthCacheFlush(int32_t number) {
  return WithContext(number, [](Context& context) { context.credentials.Flush(); });
}

int32_t kroHttpRedirectCacheFlush(int32_t number) {
  return WithContext(number, [](Context& context) { context.redirects.Flush(); });
}
