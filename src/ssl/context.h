// An SSL context, and the functions with which each public call finds it by its number. The context
// then stays until the call returns, even if another thread ends it meanwhile.
#pragma once

#include <cstdint>
#include <memory>
#include <new>

#include "common_lib/frame/context_table.h"
#include "common_lib/frame/object_list.h"
#include "common_lib/qam/misc/allocator/heap_allocator.h"
#include "ssl/certificate_store.h"
#include "ssl/connection.h"
#include "ssl/kit.h"
#include "ssl/reserve.h"
#include "ssl/ssl_error.h"

namespace ssl {

struct Context {
  // Throws std::bad_alloc.
  Context(int32_t own_number, uint32_t pool_size);

  std::pmr::memory_resource* memory() { return pool.resource(); }

  const int32_t number;
  qam::memory::HeapAllocator pool;
  const Reserve reserve;
  const Kit kit;
  CertificateStore store;
  frame::ObjectList<Connection> connections;
};

frame::ContextTable<Context>& Contexts();

// Finds a context. Returns kBadId if no context can have that number, and kNoSuchContext if none
// has it now.
inline int32_t FindContext(int32_t number, std::shared_ptr<Context>& context) {
  if (!frame::IsContextNumber(number)) return kBadId;
  context = Contexts().Find(number);
  return context != nullptr ? 0 : kNoSuchContext;
}

// Finds a context and returns the result of `work(Context&)`, or kOutOfMemory if that throws
// std::bad_alloc.
int32_t WithContext(int32_t number, auto work) try {
  std::shared_ptr<Context> context;
  const int32_t result = FindContext(number, context);
  return result < 0 ? result : work(*context);
} catch (const std::bad_alloc&) {
  return kOutOfMemory;
}

}  // namespace ssl
