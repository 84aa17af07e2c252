// The cache of redirects: the last 16 permanent redirects that a context has used, by URL and
// method. With them, a request goes directly to the new URL.
//
// Any thread may call any function. They throw std::bad_alloc if there is no memory.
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
  // Something else that a redirect can depend on, besides URL and method. Nothing in this process
  // uses it. A search without a key finds entries with any key.
  using ExtraKey = std::optional<std::array<uint8_t, 16>>;

  explicit RedirectCache(std::pmr::memory_resource* memory) : entries_(memory) {}

  // Remembers that requests with `method` for the URL `source` have to go to `target`. If the cache
  // is full, the entry that has not been used for the longest time is deleted.
  void Add(std::string_view source, KroHttpMethods method, std::string_view target,
           const ExtraKey& key = {});

  // Finds the URL to which requests with `method` for the URL `source` have to go, and copies it
  // into `target`. Returns false and changes nothing if no redirect is known.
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

  // Finds an entry and moves it to the front. Returns null if there is none.
  Entry* Use(std::string_view source, KroHttpMethods method, const ExtraKey& key) REQUIRES(mutex_);

  mutable base::Mutex mutex_;
  std::pmr::list<Entry> entries_ GUARDED_BY(mutex_);  // the one used last comes first
};

}  // namespace http
