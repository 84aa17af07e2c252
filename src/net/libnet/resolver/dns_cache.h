// Keeps replies of name servers, so that the same question doesn't have to be asked again. A reply
// is kept for as long as all its records are valid, but never for more than an hour: a forged
// answer may claim to be valid for years. All replies together take up at most 4 KB. To make room,
// the least recently used one is dropped.
//
// It also remembers which addresses had good or bad servers recently.
//
// Nothing here can fail: if a reply can't be kept, the question is simply asked again. The caller
// does the locking.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <list>
#include <memory_resource>
#include <span>
#include <vector>

#include "net/libnet/address.h"
#include "net/libnet/guard.h"
#include "net/libnet/resolver/dns_message.h"

namespace net::dns {

class Cache {
 public:
  explicit Cache(std::pmr::memory_resource* memory) : entries_(memory) {}

  // Looks for a reply of this server to this question. Copies it into `buffer`, gives it the
  // question's id, and returns it. Returns nothing if there is no such reply or it doesn't fit.
  // `now` is a monotonic time in microseconds.
  std::span<const uint8_t> Fetch(KroNetInAddr server, const Question& question, int64_t now,
                                 std::span<uint8_t> buffer);
  // Keeps a reply. If there is already one to the same question, that one is kept instead.
  void Store(KroNetInAddr server, const Question& question, int64_t now,
             std::span<const uint8_t> reply);
  // Drops every reply that contains this address.
  void Forget(KroNetInAddr address);

  // Remembers the rating of a server for ten minutes. It replaces an earlier one.
  void Rate(ServerId server, Rating rating, int64_t now);
  // Sorts a host's addresses by their ratings, the best first. The order among equals is random.
  // Whatever is wrong with a server, even if nobody has noticed it, a later attempt therefore meets
  // another one. The addresses don't take turns, because users do: one user could then meet the bad
  // server each time.
  void Sort(HostAddresses& addresses, int64_t now) const;

  // Drops everything. Called when the name servers change: the console is then in another network,
  // where other addresses can be reached.
  void Clear();

 private:
  struct Key {
    Key(KroNetInAddr server, const Question& question);
    bool operator==(const Key&) const = default;

    KroNetInAddr server;
    std::array<uint8_t, 20> query_digest;
  };
  struct Entry {
    Key key;
    int64_t good_until;
    std::pmr::vector<uint8_t> reply;
  };
  using Entries = std::pmr::list<Entry>;
  struct RatedServer {
    ServerId id;
    Rating rating = Rating::kUseful;
    int64_t until = 0;
  };

  Rating RatingOf(ServerId id, int64_t now) const;
  Entries::iterator Find(const Key& key);
  void Drop(Entries::iterator entry);

  // The most recently used entry is the first. There is room for some thirty, so searching them one
  // by one is fast enough.
  Entries entries_;
  size_t used_ = 0;

  // A new one replaces the oldest.
  std::array<RatedServer, 64> rated_servers_;
};

// The cache that all resolvers share. It lives in the main pool.
Cache& SharedCache() REQUIRES(library_lock);

}  // namespace net::dns
