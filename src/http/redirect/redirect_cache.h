// The permanent redirects that a context has seen last: 16 of them, by URL and method.
//
// Safe on every thread. Targets are handed out as copies, so nobody holds on to an entry. Throws
// std::bad_alloc when memory ends.
#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <memory_resource>
#include <optional>
#include <string>
#include <string_view>

#include "base/mutex.h"
#include "http/header/request_header.h"

namespace http {

class RedirectCache {
 public:
  // Narrows a search further. Without one, any entry's will do.
  using ExtraKey = std::optional<std::array<uint8_t, 16>>;

  explicit RedirectCache(std::pmr::memory_resource* memory) : entries_(memory) {}

  // In place of what was known of `source` and `method`, or of the entry that is unused longest.
  void Add(std::string_view source, KroHttpMethods method, std::string_view target,
           const ExtraKey& key = {});

  // False, with `target` as it was, when nothing is known.
  bool Find(std::string_view source, KroHttpMethods method, std::pmr::string& target,
            const ExtraKey& key = {});

  bool empty() const;
  void Flush();

 private:
  struct Entry {
    std::pmr::string source;
    KroHttpMethods method;
    ExtraKey key;
    std::pmr::string target;
  };

  // Null when there is none; else the entry is now the first.
  Entry* Use(std::string_view source, KroHttpMethods method, const ExtraKey& key) REQUIRES(mutex_);

  mutable base::Mutex mutex_;
  std::pmr::list<Entry> entries_ GUARDED_BY(mutex_);  // the one used last comes first
};

}  // namespace http
