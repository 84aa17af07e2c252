#include "http/auth/auth_cache.h"

#include <algorithm>
#include <utility>

#include "system/digest/md5.h"

namespace http {

AuthCache::Hold::Hold(Hold&& other) noexcept
    : cache_(std::exchange(other.cache_, nullptr)), entry_(other.entry_) {}

AuthCache::Hold& AuthCache::Hold::operator=(Hold&& other) noexcept {
  Release();
  cache_ = std::exchange(other.cache_, nullptr);
  entry_ = other.entry_;
  return *this;
}

int32_t AuthCache::Hold::CreateValue(const RequestHead& request, std::pmr::string& out) const {
  base::Lock lock(cache_->mutex_);
  return createAuthValue(*entry_->challenge, {entry_->username, entry_->password}, request, {},
                         out);
}

void AuthCache::Hold::End(Outcome outcome) {
  AuthCache* const cache = std::exchange(cache_, nullptr);
  if (cache == nullptr) return;
  base::Lock lock(cache->mutex_);
  entry_->holders--;
  if (outcome == Outcome::kWorked) entry_->marks.status = AuthMarks::kQualified;
  if (outcome == Outcome::kFailed && entry_->holders == 0) cache->entries_.erase(entry_);
}

AuthCache::Entry::Entry(const AuthPlace& place, const Challenge& first_challenge,
                        const Credentials& credentials, std::pmr::memory_resource* memory)
    : scheme(place.scheme, memory),
      host(place.host, memory),
      port(place.port),
      folder(place.path.substr(0, place.path.rfind('/') + 1), memory),
      challenge(first_challenge, memory),
      realm_digest(DigestOfRealm(first_challenge)),
      username(credentials.username, memory),
      password(credentials.password, memory) {}

// A proxy and a server may have the same host and port. Even then neither gets the other's
// credentials.
bool AuthCache::Entry::Covers(const AuthPlace& place, bool proxy) const {
  if (challenge->of_proxy() != proxy || host != place.host || port != place.port) return false;
  return proxy || (scheme == place.scheme && place.path.starts_with(folder));
}

AuthCache::RealmDigest AuthCache::DigestOfRealm(const Challenge& challenge) {
  RealmDigest digest{};
  if (const OptionalText realm = challenge.realm) {
    kroMd5Digest(realm->data(), static_cast<uint32_t>(realm->size()), digest.data());
  }
  return digest;
}

AuthCache::Entries::iterator AuthCache::searchAuthCache(const AuthPlace& place, bool proxy,
                                                        const auto& fits) {
  auto best = entries_.end();
  for (auto entry = entries_.begin(); entry != entries_.end(); ++entry) {
    if (!entry->Covers(place, proxy) || !fits(*entry)) continue;
    if (best == entries_.end() || entry->folder.size() >= best->folder.size()) best = entry;
  }
  return best;
}

AuthCache::Hold AuthCache::Use(Entries::iterator entry) {
  if (entry == entries_.end()) return {};
  entries_.splice(entries_.begin(), entries_, entry);
  entry->holders++;
  return {*this, entry};
}

bool AuthCache::HasRoom(int64_t entries) const {
  return std::ssize(entries_) + entries <= entry_max_;
}

AuthCache::Hold AuthCache::Add(const AuthPlace& place, const Challenge& challenge,
                               const Credentials& credentials, bool save) {
  if (!Keeps(credentials)) return {};
  base::Lock lock(mutex_);
  if (!HasRoom(1)) {
    const auto unheld = std::ranges::find(entries_, 0, &Entry::holders);
    if (unheld != entries_.end()) entries_.erase(unheld);
    return {};
  }
  entries_.emplace_front(place, challenge, credentials, memory_).marks.save = save;
  return Use(entries_.begin());
}

bool AuthCache::Keeps(const Credentials& credentials) {
  return credentials.username.size() < KRO_HTTP_CREDENTIAL_SIZE &&
         credentials.password.size() < KRO_HTTP_CREDENTIAL_SIZE;
}

AuthCache::Hold AuthCache::GetPreemptive(const AuthPlace& place, bool proxy) {
  base::Lock lock(mutex_);
  return Use(searchAuthCache(place, proxy, [](const Entry& entry) {
    return entry.marks.status == AuthMarks::kQualified;
  }));
}

AuthCache::Hold AuthCache::GetPrompted(const AuthPlace& place, const Challenge& challenge) {
  const RealmDigest realm = DigestOfRealm(challenge);
  base::Lock lock(mutex_);
  const auto found = searchAuthCache(place, challenge.of_proxy(), [&](const Entry& entry) {
    return entry.challenge->type == challenge.type && entry.realm_digest == realm;
  });
  if (found != entries_.end()) found->challenge.Assign(challenge);
  return Use(found);
}

void AuthCache::Flush() {
  base::Lock lock(mutex_);
  entries_.remove_if([](const Entry& entry) { return entry.holders == 0; });
}

void AuthCache::SetEntryMax(int32_t entry_max) {
  base::Lock lock(mutex_);
  entry_max_ = entry_max;
}

int32_t AuthCache::entry_max() const {
  base::Lock lock(mutex_);
  return entry_max_;
}

}  // namespace http
