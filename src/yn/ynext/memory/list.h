// A doubly linked list that gets its memory from an allocator record. If there is no memory,
// push_back returns null and doesn't throw. One thread at a time uses it.
#pragma once

#include <list>
#include <memory_resource>
#include <new>
#include <utility>

#include "yn/ynext/memory/allocator.h"
#include "yn/ynext/panic.h"

namespace kro::yn {

template <typename T>
class List {
 public:
  using iterator = typename std::pmr::list<T>::iterator;

  explicit List(const KroYnAllocator* allocator) : resource_(allocator) {}
  List(const List&) = delete;
  List& operator=(const List&) = delete;

  // Appends a copy of `value` and returns it. If there is no memory, returns null and leaves the
  // list unchanged.
  T* push_back(T value) {
    try {
      return &elements_.emplace_back(std::move(value));
    } catch (const std::bad_alloc&) {
      return nullptr;
    }
  }

  // Removes an element and returns the position after it.
  iterator erase(iterator position) {
    KRO_YN_ASSERT(position != end());
    return elements_.erase(position);
  }
  void pop_front() { erase(begin()); }
  // Removes the elements for which `condition` is true, and returns their number.
  size_t remove_if(auto condition) { return elements_.remove_if(condition); }
  void clear() { elements_.clear(); }

  iterator begin() { return elements_.begin(); }
  iterator end() { return elements_.end(); }
  auto begin() const { return elements_.begin(); }
  auto end() const { return elements_.end(); }
  T& front() { return elements_.front(); }
  T& back() { return elements_.back(); }
  size_t size() const { return elements_.size(); }
  bool empty() const { return elements_.empty(); }

 private:
  AllocatorResource resource_;
  std::pmr::list<T> elements_{&resource_};
};

}  // namespace kro::yn
