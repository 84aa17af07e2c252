// Keeps whole replies, by server and question, for as long as all their records live, but never
// more than an hour: a forged answer may claim to be good for years. When its 4 KB are used up, the
// reply that has not been asked for the longest goes. Nothing here fails: what can't be kept is
// asked for again. The caller sees to the locking.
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

  // Copies the reply into `buffer`, with the question's id, and returns it; empty if there is none
  // or it doesn't fit. `now` is a monotonic time in microseconds.
  std::span<const uint8_t> Fetch(KroNetInAddr server, const Question& question, int64_t now,
                                 std::span<uint8_t> buffer);
  // An earlier reply to the same question stays.
  void Store(KroNetInAddr server, const Question& question, int64_t now,
             std::span<const uint8_t> reply);
  // Drops every reply that holds this address.
  void Forget(KroNetInAddr address);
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

  Entries::iterator Find(const Key& key);
  void Drop(Entries::iterator entry);

  // The most recently used first. There is room for some thirty, so a search needs no index.
  Entries entries_;
  size_t used_ = 0;
};

// The one that all resolvers share. It lives in the main pool.
Cache& SharedCache() REQUIRES(library_lock);

}  // namespace net::dns
