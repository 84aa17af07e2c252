// For the parsers that take chunks.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

// Each lies in a block of exactly its size, so that the address sanitizer sees a read beside it.
using Chunks = std::vector<std::vector<char>>;

// What `parse(Chunks)` makes of `text`: the same whole, byte by byte, and cut in two anywhere
// in its last hundred bytes.
std::string InEverySplit(std::string_view text, auto parse) {
  const std::string whole = parse(Chunks{{text.begin(), text.end()}});
  Chunks bytes;
  for (const char byte : text) bytes.push_back({byte});
  EXPECT_EQ(parse(bytes), whole) << "byte by byte: " << text;
  for (auto cut = text.end() - std::min<size_t>(text.size(), 100); cut != text.end(); ++cut) {
    EXPECT_EQ(parse(Chunks{{text.begin(), cut}, {cut, text.end()}}), whole)
        << "cut at " << cut - text.begin() << ": " << text;
  }
  return whole;
}
