// The public calls that create and end contexts.

#include <utility>

#include "base/no_destructor.h"
#include "http/client/calls/calls.h"
#include "http/client/http.h"
#include "http/client/objects/epoll_table.h"

namespace http {

frame::ContextTable<Context>& Contexts() {
  // Never destroyed. A context that is left when the process ends would otherwise close its sockets
  // after the socket layer's own data is gone.
  static base::NoDestructor<frame::ContextTable<Context>> table;
  return *table;
}

namespace {

// Returns null if there is no memory for a pool of that size.
std::shared_ptr<qam::memory::HeapAllocator> MakePool(uint32_t size) {
  if (size > INT32_MAX) return nullptr;
  qam::memory::HeapAllocator::Option option = {};
  option.quiet = true;
  auto pool = std::make_shared<qam::memory::HeapAllocator>(nullptr, size, "KroLibHttp", &option);
  return pool->GetFreeSize() > 0 ? pool : nullptr;
}

}  // namespace
}  // namespace http

using namespace http;

int32_t kroHttpGlobalInit() { return 1; }

void kroHttpGlobalTerm() {}

int32_t kroHttpInit(int32_t net_pool, int32_t ssl_context, uint32_t pool_size) try {
  if (!HasStackForCall()) return kStackTooSmall;
  auto pool = MakePool(pool_size);
  if (pool == nullptr) return kNoMemory;
  return Contexts().Create([&](int32_t number, std::shared_ptr<Context>& context) {
    context = std::make_shared<Context>(number, net_pool, ssl_context, std::move(pool));
    return 0;
  });
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t kroHttpTerm(int32_t context) {
  const ContextCall call(context);
  if (!call) return call.error();
  // Comes first, because another context may get the number as soon as this one is removed.
  EpollHandles().RemoveAll(context);
  if (Contexts().Remove(context) == nullptr) return kNotInitialized;
  // Everything else ends with the context, as soon as the last call on it has returned.
  for (const auto& [id, request] : call->requests.RemoveAll()) request->Abort(false);
  return 0;
}

int32_t kroHttpGetMemoryPoolStats(int32_t context, KroHttpMemoryPoolStats* stats) {
  if (stats == nullptr) return kBadArgument;
  const ContextCall call(context);
  if (!call) return call.error();
  void* base;
  uint32_t size;
  call->pool->GetRange(&base, &size);
  stats->poolSize = static_cast<int32_t>(size);
  stats->currentInuseSize = static_cast<int32_t>(call->pool->used_bytes());
  stats->maxInuseSize = static_cast<int32_t>(call->pool->peak_bytes());
  return 0;
}
