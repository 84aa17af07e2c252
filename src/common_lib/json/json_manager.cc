#include "common_lib/json/json_manager.h"

#include <new>

#include "common_lib/json/allocator.h"
#include "common_lib/qam/misc/allocator/heap_allocator.h"
#include "platform/log.h"

namespace {

class MyAllocator final : public kro::Json::MemAllocator {
 public:
  void* allocate(uint32_t size, void*) override { return heap_.kro_qam_malloc(size); }
  void deallocate(void* block, void*) override { heap_.kro_qam_free(block); }

 private:
  qam::memory::HeapAllocator heap_{nullptr, 0x100000, "KroRyxCore", nullptr};
};

struct JsonManager {
  MyAllocator allocator;
  kro::Json::Initializer initializer;
};

JsonManager* g_manager = nullptr;

}  // namespace

int32_t jsonInit() {
  if (g_manager) {
    platform::Log("[KroRyxCore] JsonManager: already initialized.\n");
    return -1;
  }
  g_manager = new (std::nothrow) JsonManager;
  if (!g_manager) {
    platform::Log("[KroRyxCore] jsonInit: memory allocation failed.\n");
    return -1;
  }
  const kro::Json::InitParameter parameter = {
      .allocator = &g_manager->allocator, .user_data = nullptr, .file_buffer_size = 512};
  const int32_t result = g_manager->initializer.initialize(&parameter);
  if (result != 0) platform::Log("[KroRyxCore] JsonManager.Initialize: 0x%x\n", result);
  return result;
}
