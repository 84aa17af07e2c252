// One service's share of the library: its memory, its caches and its objects.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <utility>

#include "common_lib/frame/context_table.h"
#include "common_lib/frame/object_list.h"
#include "common_lib/qam/misc/allocator/heap_allocator.h"
#include "http/auth/auth_cache.h"
#include "http/cookie/cookie_jar.h"
#include "http/redirect/redirect_cache.h"

namespace http {

struct Template;
class Connection;
class Request;

// The kinds of ids.
enum Kind : int32_t { kTemplate = 1, kConnection = 2, kRequest = 3 };

// Every member is safe from any thread. They end in reverse order: requests before the caches whose
// entries they hold, and the pool last.
struct Context {
  Context(int32_t number, int32_t net_pool_id, int32_t ssl_context_id,
          std::shared_ptr<qam::memory::HeapAllocator> heap)
      : net_pool(net_pool_id),
        ssl_context(ssl_context_id),
        pool(std::move(heap)),
        templates(kTemplate, number, memory),
        connections(kConnection, number, memory),
        requests(kRequest, number, memory) {}

  // An object in the pool. Throws std::bad_alloc, as all does that uses `memory`.
  template <typename Object, typename... Arguments>
  std::shared_ptr<Object> Make(Arguments&&... arguments) {
    return std::allocate_shared<Object>(std::pmr::polymorphic_allocator<>(memory),
                                        std::forward<Arguments>(arguments)...);
  }

  // One request may have to carry them all, in the list of its header lines and in the text that it
  // sends. Apart from that, requests need most for a gzip decoder.
  static constexpr size_t MostCookies(size_t pool_size) {
    return (pool_size - std::min<size_t>(48 << 10, pool_size / 2)) / 3;
  }

  const int32_t net_pool;
  const int32_t ssl_context;
  const std::shared_ptr<qam::memory::HeapAllocator> pool;  // epoll handles hold it too
  std::pmr::memory_resource* const memory = pool->resource();

  CookieJar cookies{memory, MostCookies(pool->GetFreeSize())};
  AuthCache credentials{memory};
  RedirectCache redirects{memory};

  frame::ObjectList<Template> templates;
  frame::ObjectList<Connection> connections;
  frame::ObjectList<Request> requests;
};

frame::ContextTable<Context>& Contexts();

}  // namespace http
