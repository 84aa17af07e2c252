#include "abstract_storage/module/storage_module.h"

#include "abstract_storage/facebook/facebook_storage.h"
#include "abstract_storage/local/local_service.h"
#include "abstract_storage/storage_manager.h"
#include "abstract_storage/twitter/twitter_storage.h"
#include "abstract_storage/youtube/youtube_storage.h"
#include "base/no_destructor.h"
#include "common_lib/qam/misc/allocator/heap_allocator.h"
#include "platform/log.h"

namespace {

using AbstractStorage::StorageManager;

class OruAbsStgAllocator final : public AbstractStorage::MemAllocator {
 public:
  void* allocate(uint32_t size, void*) override { return heap_.kro_qam_malloc(size); }
  void deallocate(void* block, void*) override { heap_.kro_qam_free(block); }

 private:
  qam::memory::HeapAllocator heap_{nullptr, 0x100000, "KroRyxCoreAbsStorage", nullptr};
};

const base::NoDestructor<OruAbsStgAllocator> g_allocator;

// Logs a step's result. A failure is logged twice.
int32_t Logged(const char* step, int32_t result) {
  for (int lines = result == 0 ? 1 : 2; lines > 0; --lines) {
    platform::Log("[KroRyxCore] AbstractStorage %s: 0x%x\n", step, result);
  }
  return result;
}

}  // namespace

std::unique_ptr<AbstractStorage::Service> AbstractStorage::MakeService(ServiceType type) {
  switch (type) {
    case ServiceType::kLocal:
      return std::make_unique<LocalService>();
    case ServiceType::kFacebook:
      return std::make_unique<FacebookService>();
    case ServiceType::kYoutube:
      return std::make_unique<YoutubeService>();
    case ServiceType::kTwitter:
      return std::make_unique<TwitterService>();
  }
  return nullptr;
}

int32_t abstractStorageInit() {
  StorageManager* const manager = StorageManager::GetInstance(*g_allocator, nullptr);
  if (manager == nullptr) return Logged("Initialize", AbstractStorage::kNoMemory);
  manager->SetServiceFactory(AbstractStorage::MakeService);
  return Logged("Initialize", manager->Initialize());
}

int32_t abstractStorageTerm() {
  return Logged("Terminate", StorageManager::GetInstance()->Terminate());
}
