#include "http/cookie/cookie_jar.h"

#include <algorithm>
#include <cinttypes>
#include <utility>
#include <vector>

#include "base/byte_writer.h"
#include "base/text.h"
#include "http/cookie/domain.h"
#include "platform/log.h"

namespace http {
namespace {

// How much longer a whole cookie may be than the limit for its name and value.
constexpr size_t kAttributeAllowance = 512;
constexpr int kDomainsEvictedAtOnce = 10;

// Returns whether a new cookie replaces an old one of the same domain. It does if name and path are
// the same, if neither has a name, or if neither has a value.
bool Replaces(const Cookie& added, const Cookie& old) {
  return (!added.name && !old.name) || (!added.value && !old.value) ||
         (added.name == old.name && added.path == old.path);
}

bool GoesTo(const Cookie& cookie, bool tls, std::string_view path) {
  return (tls || !cookie.secure) &&
         base::StartsWithIgnoringCase(path.empty() ? "/" : path, *cookie.path);
}

// Puts the cookies of a request in the order of its header. Those with longer paths come first, and
// of these the ones with longer domains. If both lengths are the same, the order depends on the
// cookie that was added first: cookies before it are in the order in which they were added, and
// cookies after it in the opposite order.
class HeaderOrder {
 public:
  explicit HeaderOrder(std::pmr::memory_resource* memory) : cookies_(memory) {}

  void Add(const Cookie& cookie) {
    if (cookies_.empty()) return cookies_.push_back(&cookie);
    const auto anchor = cookies_.begin() + anchor_;
    if (Key(&cookie) < Key(*anchor)) {
      cookies_.insert(std::ranges::lower_bound(anchor, cookies_.end(), Key(&cookie), kFirst, Key),
                      &cookie);
    } else {
      cookies_.insert(std::ranges::upper_bound(cookies_.begin(), anchor, Key(&cookie), kFirst, Key),
                      &cookie);
      anchor_++;
    }
  }

  auto begin() const { return cookies_.begin(); }
  auto end() const { return cookies_.end(); }

 private:
  static constexpr std::ranges::greater kFirst{};
  static std::pair<size_t, size_t> Key(const Cookie* cookie) {
    return {cookie->path->size(), cookie->domain->size()};
  }

  std::pmr::vector<const Cookie*> cookies_;
  ptrdiff_t anchor_ = 0;
};

void PrintText(const char* label, const OptionalText& text) {
  if (!text) return;
  platform::Log("[HTTP:COOKIE] %s %.*s\n", label, static_cast<int>(text->size()), text->data());
}

void PrintExpired(const Cookie& cookie, KroRtcTick now) {
  char expiry_text[32] = "";
  char now_text[32] = "";
  kroRtcFormatRFC3339LocalTime(expiry_text, &cookie.expiry);
  kroRtcFormatRFC3339LocalTime(now_text, &now);
  const std::string_view name = cookie.name.value_or("");
  platform::Log(
      "[HTTP:COOKIE] cookie validate check failed %.*s discard=0, deleted = 0 expires =%" PRIu64
      " %s currentTick  %" PRIu64 " %s\n",
      static_cast<int>(name.size()), name.data(), cookie.expiry, expiry_text, now, now_text);
}

}  // namespace

bool CookieLimits::Admit(const Cookie& cookie) const {
  const std::string_view name = cookie.name.value_or("");
  const std::string_view value = cookie.value.value_or("");
  return name.size() + value.size() <= cookie_size &&
         cookie.Length() <= cookie_size + kAttributeAllowance && StaysInLine(name) &&
         StaysInLine(value);
}

CookieLimits CookieJar::limits() const {
  base::Lock lock(mutex_);
  return limits_;
}

void CookieJar::SetLimit(uint32_t CookieLimits::*limit, uint32_t value) {
  base::Lock lock(mutex_);
  Clear();
  limits_.*limit = value;
}

void CookieJar::Insert(const Cookie& cookie) {
  // All memory is taken first. Otherwise, cookies might be deleted for a new one that then can't be
  // stored.
  std::pmr::list<Domain> fresh(memory_);
  fresh.push_back({std::pmr::string(*cookie.domain, memory_), Cookies(memory_)});
  const StoredCookie& added = fresh.front().cookies.emplace_back(cookie, memory_);

  base::Lock lock(mutex_);
  if (!limits_.Admit(cookie) || added.size() > most_size_) return;
  if (!HasRoom(added.size())) EvictDomains();
  if (!HasRoom(added.size())) return;
  const auto domain = std::ranges::find(domains_, fresh.front().name, &Domain::name);
  if (domain == domains_.end()) {
    domains_.splice(domains_.end(), fresh);
  } else {
    MakeRoomIn(domain->cookies, *added);
    domain->cookies.splice(domain->cookies.end(), fresh.front().cookies);
    domains_.splice(domains_.end(), domains_, domain);
  }
  total_size_ += added.size();
  number_++;
  while (total_size_ > most_size_) RemoveOldest();
  peak_total_size_ = std::max(peak_total_size_, total_size_);
  peak_number_ = std::max(peak_number_, number_);
}

void CookieJar::RemoveOldest() {
  Cookies& cookies = domains_.front().cookies;
  Remove(cookies, cookies.begin());
  if (cookies.empty()) domains_.pop_front();
}

bool CookieJar::HasRoom(size_t size) const {
  return total_size_ + size <= limits_.total_size && number_ < limits_.number;
}

void CookieJar::EvictDomains() {
  for (int i = 0; i < kDomainsEvictedAtOnce && !domains_.empty(); i++) {
    Cookies& cookies = domains_.front().cookies;
    while (!cookies.empty()) Remove(cookies, cookies.begin());
    domains_.pop_front();
  }
}

void CookieJar::MakeRoomIn(Cookies& cookies, const Cookie& added) {
  const KroRtcTick now = CurrentTick();
  const size_t most = limits_.per_domain;
  for (auto old = cookies.begin(); old != cookies.end() && cookies.size() >= most;) {
    old = (*old)->expiry <= now ? Remove(cookies, old) : std::next(old);
  }
  while (!cookies.empty() && cookies.size() >= most) Remove(cookies, cookies.begin());
  for (auto old = cookies.begin(); old != cookies.end();) {
    old = Replaces(added, **old) ? Remove(cookies, old) : std::next(old);
  }
}

CookieJar::Cookies::iterator CookieJar::Remove(Cookies& cookies, Cookies::iterator cookie) {
  total_size_ -= cookie->size();
  number_--;
  removed_++;
  return cookies.erase(cookie);
}

bool CookieJar::CreateHeader(bool tls, std::string_view host, std::string_view path,
                             std::pmr::string& out) {
  base::Lock lock(mutex_);
  if (domains_.empty()) return false;
  HeaderOrder order(memory_);
  auto next = domains_.begin();
  // The loop counts the domains, because those that are used move to the end of the list.
  for (size_t left = domains_.size(); left > 0; left--) {
    const auto domain = next++;
    if (!DomainCovers(domain->name, host)) continue;
    domains_.splice(domains_.end(), domains_, domain);
    for (const StoredCookie& cookie : domain->cookies) {
      if (GoesTo(*cookie, tls, path)) order.Add(*cookie);
    }
  }

  const KroRtcTick now = CurrentTick();
  bool any = false;
  base::WriteAll(out, [&](base::ByteWriter& text) {
    any = false;
    for (const Cookie* cookie : order) {
      if (cookie->IsExpired(now)) continue;
      text.Text(std::exchange(any, true) ? "; " : "", cookie->name.value_or(""),
                cookie->name && cookie->value ? "=" : "", cookie->value.value_or(""));
    }
  });
  return any;
}

void CookieJar::Flush() {
  base::Lock lock(mutex_);
  Clear();
}

void CookieJar::Clear() {
  domains_.clear();
  total_size_ = 0;
  number_ = 0;
}

KroHttpCookieStats CookieJar::stats() const {
  base::Lock lock(mutex_);
  return {static_cast<int32_t>(total_size_), static_cast<int32_t>(number_),
          static_cast<int32_t>(peak_total_size_), static_cast<int32_t>(peak_number_),
          static_cast<int32_t>(removed_)};
}

void CookieJar::Dump() const {
  base::Lock lock(mutex_);
  const KroRtcTick now = CurrentTick();
  for (const Domain& domain : domains_) {
    for (const StoredCookie& cookie : domain.cookies) {
      if (cookie->IsExpired(now)) PrintExpired(*cookie, now);
      PrintText("domain", cookie->domain);
      PrintText("name", cookie->name);
      // A value is as good as a password.
      if (cookie->value) PrintText("value", "(hidden)");
      PrintText("path", cookie->path);
    }
  }
}

}  // namespace http
