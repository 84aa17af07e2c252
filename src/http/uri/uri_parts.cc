#include "http/uri/uri_parts.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "base/text.h"
#include "http/http_error.h"
#include "http/uri/uri.h"

namespace http {
namespace {

enum CharacterSet : uint8_t { kSchemeSet = 1, kUserinfoSet = 2, kHostSet = 4, kDigitSet = 8 };

// The sets that each character belongs to.
constexpr std::array<uint8_t, 256> kSetsOf = [] {
  std::array<uint8_t, 256> sets{};
  const auto add = [&sets](std::string_view characters, int members_of) {
    for (const unsigned char c : characters) sets[c] |= static_cast<uint8_t>(members_of);
  };
  add("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789",
      kSchemeSet | kUserinfoSet | kHostSet);
  add("0123456789", kDigitSet);
  add("+-.", kSchemeSet);
  add("!$%&'()*+,-.:;=_~", kUserinfoSet);
  add("-._", kHostSet);
  return sets;
}();

// Returns how many characters at the start of `text` belong to the set.
size_t Run(std::string_view text, CharacterSet set) {
  const auto outside = [set](unsigned char c) { return (kSetsOf[c] & set) == 0; };
  return static_cast<size_t>(std::ranges::find_if(text, outside) - text.begin());
}

std::string_view Take(std::string_view& text, size_t size) {
  const std::string_view taken = text.substr(0, size);
  text.remove_prefix(taken.size());
  return taken;
}

void TakeScheme(std::string_view& rest, UriParts& uri) {
  constexpr size_t kLongest = 32;
  const size_t length = Run(rest.substr(0, kLongest), kSchemeSet);
  if (!rest.substr(length).starts_with(':') || Run(rest.substr(0, 1), kDigitSet) != 0) return;
  uri.scheme = Take(rest, length);
  rest.remove_prefix(1);
}

void TakeUserinfo(std::string_view& rest, UriParts& uri) {
  const size_t length = Run(rest, kUserinfoSet);
  if (!rest.substr(length).starts_with('@')) return;
  std::string_view userinfo = Take(rest, length);
  rest.remove_prefix(1);
  uri.username = Take(userinfo, userinfo.find(':'));
  if (!userinfo.empty()) uri.password = userinfo.substr(1);
}

// Reads the port, if there is one. Returns false if it isn't a number up to 65535, or if anything
// but a path follows it.
bool TakePort(std::string_view& rest, UriParts& uri) {
  if (!rest.starts_with(':')) return true;
  rest.remove_prefix(1);
  constexpr size_t kMostDigits = 5;
  const std::string_view digits = Take(rest, Run(rest, kDigitSet));
  if (digits.empty()) return true;
  const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), uri.port);
  return digits.size() <= kMostDigits && read.ec == std::errc() &&
         (rest.empty() || rest.starts_with('/'));
}

}  // namespace

int32_t SplitUri(std::string_view text, UriParts& uri) {
  uri = {};
  TakeScheme(text, uri);
  uri.opaque = !text.starts_with("//");
  if (!uri.opaque) text.remove_prefix(2);
  TakeUserinfo(text, uri);
  // A relative path may begin with "./" or "../".
  if (!text.starts_with('.')) uri.hostname = Take(text, Run(text, kHostSet));
  uri.port = DefaultPort(uri.scheme);
  if (!TakePort(text, uri)) return kBadUri;
  uri.path = Take(text, text.find_first_of("?#"));
  uri.query = Take(text, text.find('#'));
  uri.fragment = text;
  return 0;
}

void WriteUri(const UriParts& uri, uint32_t parts, base::ByteWriter& out) {
  const auto chosen = [parts](KroHttpUriPart part, std::string_view text, size_t longest) {
    return (parts & part) != 0 ? text.substr(0, longest) : std::string_view();
  };
  const std::string_view scheme = chosen(KRO_HTTP_URI_SCHEME, uri.scheme, 32);
  const std::string_view username = chosen(KRO_HTTP_URI_USERNAME, uri.username, 256);
  const std::string_view password = chosen(KRO_HTTP_URI_PASSWORD, uri.password, 256);
  constexpr size_t kLongestRest = 16383;

  out.Text(scheme);
  if (!scheme.empty()) out.Text(":");
  if (!uri.opaque) out.Text("//");
  out.Text(username);
  if (!password.empty()) out.Text(":");
  out.Text(password);
  if (!username.empty() || !password.empty()) out.Text("@");
  out.Text(chosen(KRO_HTTP_URI_HOSTNAME, uri.hostname, 255));
  if ((parts & KRO_HTTP_URI_PORT) != 0 && uri.port != 0 && uri.port != DefaultPort(uri.scheme)) {
    out.Text(":");
    out.Decimal(uri.port);
  }
  out.Text(chosen(KRO_HTTP_URI_PATH, uri.path, kLongestRest));
  out.Text(chosen(KRO_HTTP_URI_QUERY, uri.query, kLongestRest));
  out.Text(chosen(KRO_HTTP_URI_FRAGMENT, uri.fragment, kLongestRest));
}

char* SweepPath(std::string_view path, char* out) {
  if (!path.starts_with('/')) return std::ranges::copy(path, out).out;
  const char* const root = out;
  *out++ = '/';
  path.remove_prefix(1);
  // Each round begins after a "/", in the path and in the output.
  while (!path.empty()) {
    if (path.starts_with("./")) {
      path.remove_prefix(2);
    } else if (path.starts_with("../")) {
      path.remove_prefix(3);
      if (out - root > 1) out--;
      while (out[-1] != '/') out--;
    } else {
      const size_t slash = path.find('/');
      out = std::ranges::copy(Take(path, slash == path.npos ? slash : slash + 1), out).out;
    }
  }
  return out;
}

std::string_view _kroHttpConvertUriToHostname(std::string_view text) {
  UriParts uri;
  return SplitUri(text, uri) == 0 ? uri.hostname : text;
}

int32_t _kroHttpParseScheme(std::string_view scheme) {
  if (base::EqualIgnoringCase(scheme, "http")) return 0;
  if (base::EqualIgnoringCase(scheme, "https")) return 1;
  return kUnknownScheme;
}

uint16_t DefaultPort(std::string_view scheme) {
  if (base::StartsWithIgnoringCase(scheme, "https")) return 443;
  if (base::StartsWithIgnoringCase(scheme, "http")) return 80;
  // Somebody may have pasted a URL without its first letter.
  if (base::StartsWithIgnoringCase(scheme, "ttp")) return 80;
  return 0;
}

}  // namespace http
