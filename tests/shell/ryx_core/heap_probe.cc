#include "shell/ryx_core/heap_probe.h"

#include <malloc.h>
#include <signal.h>
#include <sys/uio.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <thread>

#include "base/mutex.h"
#include "platform/memory_space.h"

using platform::MemorySpace;

// Only the sanitizers have it; their malloc is not the C library's.
extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

namespace {

constinit base::Mutex mutex;
constinit MemorySpace* spaces[64] GUARDED_BY(mutex) = {};

void Replace(MemorySpace* old_space, MemorySpace* new_space) {
  base::Lock lock(mutex);
  const auto place = std::ranges::find(spaces, old_space);
  if (place == std::end(spaces)) abort();
  *place = new_space;
}

// The lock of a space is its owner's and out of reach, so the kernel makes a copy.
size_t UsedOf(MemorySpace* space) {
  alignas(MemorySpace) char copy[sizeof(MemorySpace)];
  const iovec to = {copy, sizeof copy}, from = {space, sizeof copy};
  if (process_vm_readv(getpid(), &to, 1, &from, 1, 0) != sizeof copy) abort();
  return reinterpret_cast<MemorySpace*>(copy)->used();
}

HeapUse Measure() {
  HeapUse use = {};
  base::Lock lock(mutex);
  for (MemorySpace* space : spaces) {
    if (space != nullptr) use.own_bytes += UsedOf(space);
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
  // A stop signal is the main thread's.
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, &before);
  std::thread(Answer).detach();
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

}  // namespace

// The linker leads MemorySpace::Create and Destroy through here.
extern "C" {
MemorySpace* __real__ZN8platform11MemorySpace6CreateEPvm(void* block, size_t size);
MemorySpace* __wrap__ZN8platform11MemorySpace6CreateEPvm(void* block, size_t size) {
  MemorySpace* space = __real__ZN8platform11MemorySpace6CreateEPvm(block, size);
  Replace(nullptr, space);
  return space;
}
void __real__ZN8platform11MemorySpace7DestroyEv(MemorySpace* space);
void __wrap__ZN8platform11MemorySpace7DestroyEv(MemorySpace* space) {
  Replace(space, nullptr);
  __real__ZN8platform11MemorySpace7DestroyEv(space);
}
}
