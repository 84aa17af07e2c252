#include "net/libnet/resolver/dns_cache.h"

#include <algorithm>
#include <bit>
#include <iterator>
#include <new>

#include "base/no_destructor.h"
#include "net/libnet/pool.h"
#include "platform/random.h"
#include "system/digest/sha1.h"

namespace net::dns {
namespace {

// The costs of all entries always add up to less.
constexpr size_t kBudget = 4096;
constexpr int64_t kLongestLifetime = 3600;  // seconds
constexpr int64_t kRatedFor = 600'000'000;  // microseconds

size_t CostOf(std::span<const uint8_t> reply) { return 80 + reply.size(); }

}  // namespace

Cache::Key::Key(KroNetInAddr server, const Question& question) : server(server) {
  const Query query({question.name, question.type, 0}, Transport::kUdp);
  kroSha1Digest(query.bytes().data(), static_cast<uint32_t>(query.bytes().size()),
                query_digest.data());
}

std::span<const uint8_t> Cache::Fetch(KroNetInAddr server, const Question& question, int64_t now,
                                      std::span<uint8_t> buffer) {
  const auto entry = Find({server, question});
  if (entry == entries_.end() || entry->reply.size() > buffer.size()) return {};
  if (now > entry->good_until) {
    Drop(entry);
    return {};
  }
  std::ranges::copy(entry->reply, buffer.begin());
  Readdress(buffer, question.id);
  return buffer.first(entry->reply.size());
}

void Cache::Store(KroNetInAddr server, const Question& question, int64_t now,
                  std::span<const uint8_t> reply) {
  const Key key(server, question);
  const int64_t lifetime = std::min<int64_t>(Lifetime(reply), kLongestLifetime);
  if (lifetime == 0 || CostOf(reply) >= kBudget || Find(key) != entries_.end()) return;
  while (used_ + CostOf(reply) >= kBudget) Drop(std::prev(entries_.end()));

  // The reply's age is counted in whole seconds, rounded up.
  const int64_t good_until = now + (lifetime - 1) * 1'000'000;
  try {
    entries_.push_front({key, good_until, {reply.begin(), reply.end(), entries_.get_allocator()}});
    used_ += CostOf(reply);
  } catch (const std::bad_alloc&) {
    // The pool has no room, so the reply isn't kept.
  }
}

void Cache::Forget(KroNetInAddr address) {
  // The address may be anywhere in the reply. If a reply is dropped by mistake, that only costs one
  // more query.
  const auto bytes = std::bit_cast<std::array<uint8_t, sizeof address>>(address);
  for (auto entry = entries_.begin(); entry != entries_.end();) {
    const auto next = std::next(entry);
    const auto& reply = entry->reply;
    const auto found = std::search(reply.begin(), reply.end(), bytes.begin(), bytes.end());
    if (found != reply.end()) Drop(entry);
    entry = next;
  }
}

void Cache::Rate(ServerId server, Rating rating, int64_t now) {
  // The rating without a host is the last one that any host has given the address. It counts for
  // hosts that have nothing against the address themselves.
  for (const ServerId id : {server, ServerId{server.address}}) {
    auto place = std::ranges::find(rated_servers_, id, &RatedServer::id);
    if (rating == Rating::kUseful) {
      if (place != rated_servers_.end()) *place = {};
      continue;
    }
    if (place == rated_servers_.end()) {
      place = std::ranges::min_element(rated_servers_, {}, &RatedServer::until);
    }
    *place = {id, rating, now + kRatedFor};
  }
}

Rating Cache::RatingOf(ServerId id, int64_t now) const {
  const auto found = std::ranges::find(rated_servers_, id, &RatedServer::id);
  return found == rated_servers_.end() || found->until <= now ? Rating::kUseful : found->rating;
}

void Cache::Sort(HostAddresses& addresses, int64_t now) const {
  const std::span<KroNetInAddr> all = addresses.all();
  if (all.empty()) return;
  for (size_t left = all.size(); left > 1; --left) {
    std::swap(all[left - 1], all[platform::RandomNumber() % left]);
  }
  const uint32_t host = addresses.current_server().host;
  const auto rating = [&](KroNetInAddr address) {
    const Rating own = RatingOf({address, host}, now);
    if (own != Rating::kUseful) return own;
    return std::min(RatingOf({address}, now), Rating::kDoubtful);
  };
  std::ranges::stable_sort(all, {}, rating);
  addresses.set_one_has_failed(rating(all.back()) > Rating::kUseful);
}

void Cache::Clear() {
  entries_.clear();
  used_ = 0;
  rated_servers_ = {};
}

// Finds an entry, and makes it the most recently used one.
Cache::Entries::iterator Cache::Find(const Key& key) {
  const auto entry = std::ranges::find(entries_, key, &Entry::key);
  if (entry != entries_.end()) entries_.splice(entries_.begin(), entries_, entry);
  return entry;
}

void Cache::Drop(Entries::iterator entry) {
  used_ -= CostOf(entry->reply);
  entries_.erase(entry);
}

Cache& SharedCache() {
  static base::NoDestructor<Cache> cache(&libnet_pool_get_main());
  return *cache;
}

}  // namespace net::dns
