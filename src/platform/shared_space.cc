/*
 * Puts one lock around a MemorySpace and records its highest use whenever memory is allocated or
 * resized. A null space_ marks the time before Create and after Destroy.
 */
#include "platform/shared_space.h"

#include <algorithm>

#include "base/mutex.h"

namespace platform {

bool SharedSpace::Create(void* block, size_t size) {
  // Built before the lock is taken, since other threads can't reach it until space_ is set. If
  // this fails, space_ and peak_ stay as they were.
  MemorySpace* space = block != nullptr ? MemorySpace::Create(block, size) : nullptr;
  if (space == nullptr) return false;
  base::Lock hold(lock_);
  space_ = space;
  peak_ = 0;
  return true;
}

void SharedSpace::Destroy() {
  base::Lock hold(lock_);
  if (space_ != nullptr) space_->Destroy();
  space_ = nullptr;
}

void* SharedSpace::Allocate(size_t alignment, size_t size) {
  base::Lock hold(lock_);
  if (space_ == nullptr) return nullptr;
  void* memory = space_->AllocateAligned(alignment, size);
  NotePeak();
  return memory;
}

void* SharedSpace::Reallocate(void* memory, size_t size) {
  base::Lock hold(lock_);
  if (space_ == nullptr) return nullptr;
  void* resized = space_->Reallocate(memory, size);
  NotePeak();
  return resized;
}

void SharedSpace::Free(void* memory) {
  base::Lock hold(lock_);
  if (space_ != nullptr) space_->Free(memory);
}

size_t SharedSpace::UsableSize(const void* memory) {
  base::Lock hold(lock_);
  return MemorySpace::UsableSize(memory);
}

SharedSpace::Use SharedSpace::use() {
  base::Lock hold(lock_);
  if (space_ == nullptr) return {};
  return {space_->size(), space_->left(), space_->used(), peak_};
}

// Uses space_ without a check: both callers hold the lock and have returned already if it is null.
void SharedSpace::NotePeak() { peak_ = std::max(peak_, space_->used()); }

}  // namespace platform
