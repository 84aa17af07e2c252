#include "common_lib/json/json_manager.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

#include "common_lib/json/json_error.h"
#include "common_lib/json/parser.h"
#include "support/output.h"

namespace {

using kro::Json::Parser;
using kro::Json::Value;

TEST(JsonManager, StartsOnce) {
  EXPECT_EQ(jsonInit(), 0);
  const std::string printed = CapturedOutput([&] { EXPECT_EQ(jsonInit(), -1); });
  EXPECT_EQ(printed, "[KroRyxCore] JsonManager: already initialized.\n");
}

TEST(JsonManager, SurvivesATextThatFillsItsHeap) {
  ASSERT_EQ(jsonInit(), 0);
  std::string numbers = "[1";
  while (numbers.size() < 3000000) numbers += ",1";
  numbers += "]";
  Value value;
  for (int i = 0; i < 3; i++) {
    EXPECT_EQ(Parser::parse(value, numbers.data(), static_cast<uint32_t>(numbers.size())),
              kro::Json::kOutOfMemory);
    EXPECT_EQ(value.getType(), kro::Json::ValueType::kNull);
  }
  EXPECT_EQ(Parser::parse(value, "[1]", 3), 0);
}

TEST(JsonManager, ThreadsWorkOnTheirOwnTrees) {
  ASSERT_EQ(jsonInit(), 0);
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; i++) {
    threads.emplace_back([] {
      const std::string text = R"({"a": ["a text of some length", 1.5], "b": {}})";
      for (int round = 0; round < 500; round++) {
        Value value;
        ASSERT_EQ(Parser::parse(value, text.data(), static_cast<uint32_t>(text.size())), 0);
        EXPECT_EQ(value["a"][7].getString(), "");
        kro::Json::String out;
        EXPECT_EQ(value.serialize(out), 0);
        EXPECT_EQ(out, R"({"a":["a text of some length",1.500000],"b":{}})");
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
