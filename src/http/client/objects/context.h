// A context: one service's share of the library, with its memory, its caches and its templates,
// connections and requests.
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

// The kinds of objects that have ids.
enum Kind : int32_t { kTemplate = 1, kConnection = 2, kRequest = 3 };

// Every member may be used from any thread. The order of the members matters, because they are
// destroyed in reverse: requests before the caches whose entries they hold, and the memory last.
struct Context {
  Context(int32_t number, int32_t net_pool_id, int32_t ssl_context_id,
          std::shared_ptr<qam::memory::HeapAllocator> heap)
      : net_pool(net_pool_id),
        ssl_context(ssl_context_id),
        pool(std::move(heap)),
        templates(kTemplate, number, memory),
        connections(kConnection, number, memory),
        requests(kRequest, number, memory) {}

  // Creates an object in the context's memory. Throws std::bad_alloc if that is full.
  template <typename Object, typename... Arguments>
  std::shared_ptr<Object> Make(Arguments&&... arguments) {
    return std::allocate_shared<Object>(std::pmr::polymorphic_allocator<>(memory),
                                        std::forward<Arguments>(arguments)...);
  }

  // Returns how many bytes of cookies a context of that size may keep. 48 KB, but at most half of
  // the memory, are reserved for a request's gzip decoder. Cookies may fill a third of the rest: a
  // request that sends all of them holds two more copies, one in its list of header lines and one
  // in the text that it sends.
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
