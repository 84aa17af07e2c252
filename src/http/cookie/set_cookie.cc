#include "http/cookie/set_cookie.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "base/text.h"
#include "http/cookie/domain.h"

namespace http {
namespace {

// One item of the value: the text between two ";".
struct Item {
  std::string_view name;
  OptionalText value;  // none without "="
  // The item begins with the word "secure". Whatever else it has is then ignored.
  bool is_secure_word;

  bool Is(std::string_view word) const { return base::EqualIgnoringCase(name, word); }
};

bool IsSecureWord(std::string_view text) {
  constexpr std::string_view kWord = "secure";
  text = base::SkipWhiteSpace(text);
  return base::StartsWithIgnoringCase(text, kWord) &&
         base::SkipWhiteSpace(text.substr(kWord.size(), 1)).empty();
}

Item TakeItem(std::string_view& rest) {
  const std::string_view text = rest.substr(0, rest.find(';'));
  rest.remove_prefix(std::min(text.size() + 1, rest.size()));
  const size_t equals = text.find('=');
  Item item{base::TrimWhiteSpace(text.substr(0, equals)), std::nullopt, IsSecureWord(text)};
  if (equals != text.npos) item.value = base::TrimWhiteSpace(text.substr(equals + 1));
  return item;
}

// Turns the value of "Max-Age" into a time. Returns nothing if it doesn't begin with a number.
std::optional<KroRtcTick> ExpiryByAge(std::string_view text) {
  int64_t seconds = 0;
  const std::errc error = std::from_chars(text.data(), text.data() + text.size(), seconds).ec;
  if (error == std::errc::invalid_argument) return std::nullopt;
  const KroRtcTick now = CurrentTick();
  if (text.starts_with('-')) return now;
  constexpr KroRtcTick kLastTick = std::numeric_limits<KroRtcTick>::max();
  const KroRtcTick second = kroRtcGetTickResolution();
  const auto age = static_cast<KroRtcTick>(seconds);
  return error != std::errc() || age > (kLastTick - now) / second ? kLastTick : now + age * second;
}

std::optional<KroRtcTick> ExpiryByDate(std::string_view text) {
  char terminated[128];
  base::CopyTerminated(terminated, text);
  KroRtcTick expiry;
  if (kroRtcParseDateTime(&expiry, terminated) != 0) return std::nullopt;
  return expiry;
}

// Reads the attributes that follow the cookie's name and value. If an attribute occurs several
// times, the first domain and the first path count, but the last age and the last date that can be
// read. Returns false if servers may not set cookies for the domain.
bool ReadAttributes(std::string_view rest, Cookie& cookie) {
  std::optional<KroRtcTick> by_age;
  std::optional<KroRtcTick> by_date;
  while (!rest.empty()) {
    const Item item = TakeItem(rest);
    if (item.is_secure_word || (item.Is("secure") && item.value == "")) cookie.secure = true;
    if (!item.value) continue;
    if (item.Is("Max-Age")) {
      if (const auto expiry = ExpiryByAge(*item.value)) by_age = expiry;
    } else if (item.Is("expires")) {
      if (const auto expiry = ExpiryByDate(*item.value)) by_date = expiry;
    } else if (item.Is("domain")) {
      if (!HasMinimumDomain(*item.value)) return false;
      if (!cookie.domain) cookie.domain = item.value;
    } else if (item.Is("path") && !cookie.path) {
      cookie.path = item.value;
    }
  }
  cookie.expiry = by_age.value_or(by_date.value_or(0));
  return true;
}

// Takes the items up to the cookie's name and value off the front of `rest`. Returns false if there
// is neither.
bool TakeNameAndValue(std::string_view& rest, Cookie& cookie) {
  for (bool first = true; !rest.empty(); first = false) {
    const Item item = TakeItem(rest);
    if (item.is_secure_word) {
      cookie.secure = true;
    } else if (item.value || first) {
      if (!item.name.empty()) cookie.name = item.name;
      cookie.value = item.value;
      break;
    }
  }
  return cookie.name || cookie.value;
}

std::string_view FolderOf(std::string_view path) {
  const size_t slash = path.rfind('/');
  return slash == path.npos ? "/" : path.substr(0, slash + 1);
}

}  // namespace

std::optional<Cookie> parseCookie(std::string_view value, std::string_view host,
                                  std::string_view path, std::pmr::string& domain) {
  Cookie cookie;
  if (!TakeNameAndValue(value, cookie) || !ReadAttributes(value, cookie)) return std::nullopt;
  if (!cookie.path) cookie.path = FolderOf(path);
  const std::string_view named = cookie.domain.value_or(host);
  domain.assign(named.starts_with('.') || IsIpv4Address(named) ? 0 : 1, '.');
  cookie.domain = domain.append(named);
  if (!DomainCovers(domain, host)) return std::nullopt;
  return cookie;
}

}  // namespace http
