#include "yn/ynext/memory/object.h"

#include <new>

#include "yn/ynext/memory/ref_object.h"

namespace kro::yn {
namespace {

// What comes before each object in its block of memory.
struct alignas(16) Prefix {
  const KroYnAllocator* allocator;
};

}  // namespace

void* Object::operator new(size_t size, const KroYnAllocator& allocator) noexcept {
  void* block = allocator.Allocate(sizeof(Prefix) + size);
  return block != nullptr ? ::new (block) Prefix{&allocator} + 1 : nullptr;
}

void* Object::operator new[](size_t size, const KroYnAllocator& allocator) noexcept {
  return operator new(size, allocator);
}

void Object::operator delete(void* object) noexcept {
  if (object == nullptr) return;
  Prefix* prefix = static_cast<Prefix*>(object) - 1;
  prefix->allocator->Free(prefix);
}

void Object::operator delete[](void* objects) noexcept { operator delete(objects); }
void Object::operator delete(void* object, const KroYnAllocator&) noexcept {
  operator delete(object);
}
void Object::operator delete[](void* objects, const KroYnAllocator&) noexcept {
  operator delete(objects);
}

int32_t RefObject::Release() {
  const int32_t count = --count_;
  if (count == 0) delete this;
  return count;
}

}  // namespace kro::yn
