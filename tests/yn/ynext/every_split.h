// Feeds a text to a parser in every possible way of splitting it.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

// The pieces of a text. Each is in a block of exactly its size, so that the address sanitizer
// notices a read outside it.
using Chunks = std::vector<std::vector<char>>;

// Returns the result of `parse(Chunks)` for `text`. It has to be the same for the whole text, for
// single bytes, and for two pieces that are split anywhere in the last hundred bytes.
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
