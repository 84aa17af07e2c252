/*
 * Keeps redirects in a list sorted by last use, guarded by one mutex. Add and Find both search
 * through Use, which moves a match to the front, so a lookup changes the order as well. The entry
 * at the back is therefore the one to drop.
 */
#include "http/redirect/redirect_cache.h"

#include <algorithm>

namespace http {
namespace {

constexpr size_t kMostEntries = 16;

}  // namespace

void RedirectCache::Add(std::string_view source, KroHttpMethods method, std::string_view target,
                        const ExtraKey& key) {
  base::Lock lock(mutex_);
  if (Entry* const known = Use(source, method, key)) {
    known->target = target;
    return;
  }
  const auto memory = entries_.get_allocator();
  // A full list holds 17 entries for a moment, and then loses the one at its back, not the new
  // one.
  entries_.push_front(
      {std::pmr::string(source, memory), method, key, std::pmr::string(target, memory)});
  if (entries_.size() > kMostEntries) entries_.pop_back();
}

bool RedirectCache::Find(std::string_view source, KroHttpMethods method, std::pmr::string& target,
                         const ExtraKey& key) {
  base::Lock lock(mutex_);
  const Entry* const known = Use(source, method, key);
  if (known != nullptr) target = known->target;
  return known != nullptr;
}

bool RedirectCache::empty() const {
  base::Lock lock(mutex_);
  return entries_.empty();
}

void RedirectCache::Flush() {
  base::Lock lock(mutex_);
  entries_.clear();
}

RedirectCache::Entry* RedirectCache::Use(std::string_view source, KroHttpMethods method,
                                         const ExtraKey& key) {
  const auto found = std::ranges::find_if(entries_, [&](const Entry& entry) {
    return entry.method == method && entry.source == source && (!key || entry.key == key);
  });
  if (found == entries_.end()) return nullptr;
  // Splicing relinks the node without copying it, so `found` still refers to the entry.
  entries_.splice(entries_.begin(), entries_, found);
  return &*found;
}

}  // namespace http
