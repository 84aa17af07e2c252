// Runs the JSON library with an allocator that counts its bytes and can run out of memory.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>
#include <unordered_map>

#include "common_lib/json/allocator.h"
#include "common_lib/json/parser.h"
#include "common_lib/json/value.h"

// Takes every block from malloc, so that the address sanitizer watches it.
class WatchedAllocator final : public kro::Json::MemAllocator {
 public:
  void* allocate(uint32_t size, void*) override {
    if (used + size > limit || calls_left == 0) return nullptr;
    calls_left--;
    void* block = malloc(size);
    sizes_[block] = size;
    used += size;
    peak = std::max(peak, used);
    return block;
  }
  void deallocate(void* block, void*) override {
    if (!block) return;
    const auto found = sizes_.find(block);
    ASSERT_NE(found, sizes_.end()) << "no block of this allocator";
    used -= found->second;
    sizes_.erase(found);
    free(block);
  }

  size_t limit = SIZE_MAX;
  int64_t calls_left = INT64_MAX;
  size_t used = 0;
  size_t peak = 0;

 private:
  std::unordered_map<void*, size_t> sizes_;
};

class JsonTest : public testing::Test {
 protected:
  JsonTest() {
    const kro::Json::InitParameter parameter = {
        .allocator = &memory_, .user_data = nullptr, .file_buffer_size = 512};
    EXPECT_EQ(initializer_.initialize(&parameter), 0);
  }
  ~JsonTest() override { EXPECT_EQ(memory_.used, 0u); }

  static int32_t Parse(kro::Json::Value& value, std::string_view text) {
    return kro::Json::Parser::parse(value, text.data(), static_cast<uint32_t>(text.size()));
  }
  static kro::Json::Value Parsed(std::string_view text) {
    kro::Json::Value value;
    EXPECT_EQ(Parse(value, text), 0) << text;
    return value;
  }
  static std::string Serialized(kro::Json::Value& value) {
    kro::Json::String out;
    EXPECT_EQ(value.serialize(out), 0);
    return std::string(out);
  }

  WatchedAllocator memory_;
  kro::Json::Initializer initializer_;
};
