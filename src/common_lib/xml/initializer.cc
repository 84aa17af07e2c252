#include "common_lib/xml/initializer.h"

#include <atomic>
#include <memory>
#include <new>
#include <utility>

#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/result.h"

namespace kro::Xml {

// Passes the parser core's requests on to the caller's allocator, from which it takes its own
// memory too. It exists until the Initializer is terminated and the last block has been given back.
class MemAllocatorAdapter final : public zHro::MemAllocator {
 public:
  static MemAllocatorAdapter* Create(const InitParameter& param) {
    void* memory = param.allocator->allocate(sizeof(MemAllocatorAdapter), param.userData);
    return memory ? new (memory) MemAllocatorAdapter(param) : nullptr;
  }

  void* Malloc(size_t size, void*) override {
    void* memory = param_.allocator->allocate(size, param_.userData);
    if (memory) ++holders_;
    return memory;
  }

  void Free(void* memory, void*) override {
    param_.allocator->deallocate(memory, param_.userData);
    Release();
  }

  void Release() {
    if (--holders_ > 0) return;
    const InitParameter param = param_;
    std::destroy_at(this);
    param.allocator->deallocate(this, param.userData);
  }

 private:
  explicit MemAllocatorAdapter(const InitParameter& param) : param_(param) {}

  const InitParameter param_;
  // The number of holders of this object: the Initializer, and each block in use.
  std::atomic<size_t> holders_ = 1;
};

namespace {

// Whether some Initializer of the process is initialised.
constinit std::atomic<bool> library_taken = false;

}  // namespace

int32_t Initializer::initialize(const InitParameter* param) {
  if (isInitialized()) return kAlreadyInitialized;
  if (!param || !param->allocator) return kInvalidArgument;
  if (library_taken.exchange(true)) return kAlreadyInitialized;

  int32_t result = kOutOfMemory;
  adapter_ = MemAllocatorAdapter::Create(*param);
  if (adapter_) {
    zHro::SetAllocator(adapter_, nullptr);
    result = zHro::IncrementInstanceCount();
  }
  if (result < 0) Release();
  return result;
}

int32_t Initializer::terminate() {
  if (!isInitialized()) return kNotInitialized;
  zHro::DecrementInstanceCount();
  Release();
  return 0;
}

void Initializer::Release() {
  if (adapter_) {
    zHro::SetAllocator(nullptr, nullptr);
    std::exchange(adapter_, nullptr)->Release();
  }
  library_taken = false;
}

}  // namespace kro::Xml
