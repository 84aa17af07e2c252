// A memory resource that runs out after a chosen number of allocations. As long as it lives, the
// process's default resource refuses everything, so the test finds out if the code under test takes
// memory from anywhere else. By the end of its life, everything must have been freed.
#pragma once

#include <gtest/gtest.h>

#include <memory_resource>
#include <new>

class LimitedMemory : public std::pmr::memory_resource {
 public:
  explicit LimitedMemory(int allocations = 1000000) : left_(allocations) {
    std::pmr::set_default_resource(std::pmr::null_memory_resource());
  }
  ~LimitedMemory() override {
    std::pmr::set_default_resource(nullptr);
    EXPECT_EQ(in_use_, 0u);
  }

  void SetLeft(int allocations) { left_ = allocations; }
  size_t in_use() const { return in_use_; }

 private:
  void* do_allocate(size_t size, size_t alignment) override {
    if (left_-- <= 0) throw std::bad_alloc();
    in_use_ += size;
    return std::pmr::new_delete_resource()->allocate(size, alignment);
  }
  void do_deallocate(void* block, size_t size, size_t alignment) override {
    in_use_ -= size;
    std::pmr::new_delete_resource()->deallocate(block, size, alignment);
  }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

  int left_;
  size_t in_use_ = 0;
};
