// Makes and ends the storage manager, and gives out its memory.

#include "abstract_storage/memory.h"

#include <atomic>
#include <cstdlib>

#include "abstract_storage/storage_manager.h"
#include "base/no_destructor.h"
#include "platform/log.h"

namespace AbstractStorage {
namespace {

class DefultAllocator final : public MemAllocator {
 public:
  void* allocate(uint32_t size, void*) override { return malloc(size); }
  void deallocate(void* block, void*) override { free(block); }
};

base::Mutex g_making;
std::atomic<StorageManager*> g_manager = nullptr;

}  // namespace

StorageManager* StorageManager::GetInstance(MemAllocator& allocator, void* user) {
  const base::Lock hold(g_making);
  if (g_manager == nullptr) {
    void* const block = allocator.allocate(sizeof(StorageManager), user);
    if (block != nullptr) g_manager = new (block) StorageManager(allocator, user);
  }
  return g_manager;
}

StorageManager* StorageManager::GetInstance() {
  if (StorageManager* const manager = g_manager) return manager;
  platform::Log("[%s]WARNING:Undefined Memory Allocator\n", __func__);
  static base::NoDestructor<DefultAllocator> allocator;
  return GetInstance(*allocator, nullptr);
}

void StorageManager::ReleaseInstance() {
  const base::Lock hold(g_making);
  StorageManager* const manager = g_manager;
  if (manager == nullptr) return;
  {
    // The manager's own texts are freed through the manager, so this must happen before it ends.
    const base::Lock hold_lists(manager->lock_);
    manager->Forget();
  }
  MemAllocator& allocator = manager->allocator_;
  void* const user = manager->user_;
  g_manager = nullptr;
  manager->~StorageManager();
  allocator.deallocate(manager, user);
}

void* AbsMalloc(uint32_t size) {
  void* const block = StorageManager::GetInstance()->Malloc(size);
  if (block == nullptr) platform::Log("FATAL:NOMEM AbstractStorage Allocator\n");
  return block;
}

void AbsFree(void* block) { StorageManager::GetInstance()->Free(block); }

}  // namespace AbstractStorage
