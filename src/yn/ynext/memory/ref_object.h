// Objects that threads share, and the pointer that holds one:
//
//   IntrusivePtr<Packet> packet(new (*allocator) Packet);
//
// The count is safe from any thread; one pointer is not.
#pragma once

#include <atomic>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "yn/ynext/memory/object.h"

namespace kro::yn {

// A new object counts 0: its creator takes the first reference.
class RefObject : public Object {
 public:
  // Both return the new count. The release of the last reference deletes the object.
  int32_t AddRef() { return ++count_; }
  int32_t Release();

 private:
  std::atomic<int32_t> count_ = 0;
};

template <typename T>
class IntrusivePtr {
 public:
  IntrusivePtr() = default;
  // Takes a reference of its own.
  IntrusivePtr(T* object) : object_(object) {
    if (object_ != nullptr) object_->AddRef();
  }
  IntrusivePtr(const IntrusivePtr& other) : IntrusivePtr(other.object_) {}
  template <std::derived_from<T> Derived>
  IntrusivePtr(const IntrusivePtr<Derived>& other) : IntrusivePtr(other.get()) {}
  IntrusivePtr(IntrusivePtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  IntrusivePtr& operator=(IntrusivePtr other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~IntrusivePtr() {
    if (object_ != nullptr) object_->Release();
  }

  void reset(T* object = nullptr) { *this = object; }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }
  bool operator==(const IntrusivePtr&) const = default;
  bool operator==(const T* object) const { return object_ == object; }

 private:
  T* object_ = nullptr;
};

}  // namespace kro::yn
