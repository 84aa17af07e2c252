// An SSL context, and the frame of the public calls: the way from a number to its context, which
// stays to the call's end whoever terminates it, and the end of std::bad_alloc.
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

// `work(Context&)` returns a result code.
int32_t WithContext(int32_t number, auto work) {
  if (!frame::IsContextNumber(number)) return kBadId;
  const std::shared_ptr<Context> context = Contexts().Find(number);
  if (context == nullptr) return kNoSuchContext;
  try {
    return work(*context);
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
}

}  // namespace ssl
