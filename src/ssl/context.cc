/*
 * Creates and ends the contexts, which the table from Contexts() holds under their numbers.
 * kroSslInit puts one in and kroSslTerm takes it out, while a call still at work keeps its own
 * reference until it returns. kroSslGlobalTerm stops the creation of new contexts but leaves the
 * existing ones alone.
 */
#include "ssl/context.h"

#include <atomic>

#include "base/no_destructor.h"
#include "ssl/ssl.h"

namespace ssl {
namespace {

constexpr int32_t kConnectionKind = 4;
constexpr qam::memory::HeapAllocator::Option kQuiet = {
    .reserved = {}, .quiet = true, .second_flag = false};

// Nothing here sets this back to false, kroSslGlobalInit included.
std::atomic<bool> terminated = false;

}  // namespace

// The members are built in the order of the struct. The pool must come before `reserve`, `store`
// and `connections`, which allocate from it, and it is destroyed after them.
Context::Context(int32_t own_number, uint32_t pool_size)
    : number(own_number),
      pool(nullptr, pool_size, "KroLibSsl", &kQuiet),
      reserve(memory()),
      store(memory()),
      connections(kConnectionKind, number, memory()) {}

frame::ContextTable<Context>& Contexts() {
  static base::NoDestructor<frame::ContextTable<Context>> table;
  return *table;
}

}  // namespace ssl

using namespace ssl;

int32_t kroSslGlobalInit() { return 1; }

int32_t kroSslGlobalTerm() {
  terminated = true;
  return 0;
}

int32_t kroSslInit(int32_t pool_size) {
  if (terminated) return kNoSuchContext;
  // The comparison is signed, so a negative size is refused too. The context's own reserve already
  // takes 16384 bytes from the pool.
  if (pool_size < static_cast<int32_t>(Reserve::kSize)) return kOutOfMemory;
  try {
    return Contexts().Create([=](int32_t number, std::shared_ptr<Context>& context) {
      context = std::make_shared<Context>(number, pool_size);
      return context->kit.id();
    });
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
}

int32_t kroSslTerm(int32_t context) {
  if (!frame::IsContextNumber(context)) return kBadId;
  return Contexts().Remove(context) != nullptr ? 0 : kNoSuchContext;
}

int32_t kroSslGetMemoryPoolStats(int32_t context, KroSslMemoryPoolStats* stats) {
  return WithContext(context, [=](Context& found) {
    if (stats == nullptr) return kInvalid;
    stats->inUse = static_cast<int32_t>(found.pool.used_bytes());
    stats->peakInUse = 0;
    stats->peakFootprint = static_cast<int32_t>(found.pool.peak_bytes());
    return 0;
  });
}

int32_t kroSslGetTlsKitModuleId(int32_t context, int32_t* id) {
  return WithContext(context, [=](Context& found) {
    if (id == nullptr) return kInvalid;
    *id = found.kit.id();
    return 0;
  });
}

int32_t kroSslShowMemoryStat(int32_t ignored) { return ignored; }
