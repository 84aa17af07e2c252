#include "shell/ryx_core/heap_probe.h"

#include <malloc.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <thread>

#include "base/mutex.h"
#include "platform/shared_space.h"

using platform::SharedSpace;

// This function exists only in sanitizer builds, which have a malloc of their own.
extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

namespace {

constinit base::Mutex mutex;
constinit SharedSpace* spaces[64] GUARDED_BY(mutex) = {};

void Replace(SharedSpace* old_space, SharedSpace* new_space) {
  base::Lock lock(mutex);
  const auto place = std::ranges::find(spaces, old_space);
  if (place == std::end(spaces)) abort();
  *place = new_space;
}

HeapUse Measure() {
  HeapUse use = {};
  base::Lock lock(mutex);
  for (SharedSpace* space : spaces) {
    if (space != nullptr) use.own_bytes += space->use().used;
  }
  const struct mallinfo2 info = mallinfo2();
  use.malloc_bytes = __sanitizer_get_current_allocated_bytes != nullptr
                         ? __sanitizer_get_current_allocated_bytes()
                         : info.uordblks + info.hblkhd;
  return use;
}

void Answer() {
  for (char question; read(kHeapProbeDescriptor, &question, 1) == 1;) {
    const HeapUse use = Measure();
    if (write(kHeapProbeDescriptor, &use, sizeof use) != sizeof use) return;
  }
}

[[gnu::constructor]] void StartProbe() {
  // Only the main thread may receive a stop signal.
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, &before);
  std::thread(Answer).detach();
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

}  // namespace

// The linker makes all calls of SharedSpace::Create and Destroy go through these functions.
extern "C" {
bool __real__ZN8platform11SharedSpace6CreateEPvm(SharedSpace* space, void* block, size_t size);
bool __wrap__ZN8platform11SharedSpace6CreateEPvm(SharedSpace* space, void* block, size_t size) {
  const bool created = __real__ZN8platform11SharedSpace6CreateEPvm(space, block, size);
  if (created) Replace(nullptr, space);
  return created;
}
void __real__ZN8platform11SharedSpace7DestroyEv(SharedSpace* space);
void __wrap__ZN8platform11SharedSpace7DestroyEv(SharedSpace* space) {
  if (space->use().size != 0) Replace(space, nullptr);
  __real__ZN8platform11SharedSpace7DestroyEv(space);
}
}
