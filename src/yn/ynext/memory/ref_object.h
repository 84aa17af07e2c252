// Objects that count their users, and the pointer that holds one:
//
//   IntrusivePtr<Packet> packet(new (*allocator) Packet);
//
// Threads may share an object, since its count is safe from any thread. Each thread needs a pointer
// of its own.
#pragma once

#include <atomic>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "yn/ynext/memory/object.h"

namespace kro::yn {

// An object that counts its users. The count of a new object is 0, and the first pointer makes it
// 1.
class RefObject : public Object {
 public:
  // Adds a user and returns the new count.
  int32_t AddRef() { return ++count_; }
  // Removes a user and returns the new count. If that is 0, the object is deleted.
  int32_t Release();

 private:
  std::atomic<int32_t> count_ = 0;
};

// Holds an object and counts as one of its users.
template <typename T>
class IntrusivePtr {
 public:
  IntrusivePtr() = default;
  // Adds itself to the object's users.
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
