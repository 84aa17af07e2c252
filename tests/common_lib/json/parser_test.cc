#include "common_lib/json/parser.h"

#include <fstream>
#include <limits>

#include "common_lib/json/json_error.h"
#include "json_fixture.h"
#include "support/device.h"

namespace kro::Json {
namespace {

using namespace std::string_literals;

using ParserTest = JsonTest;

std::string Nested(size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); }

std::string Largest() { return std::to_string(std::numeric_limits<double>::max()).substr(0, 309); }

TEST_F(ParserTest, WritesWhatItReads) {
  const struct {
    std::string text;
    std::string written;
  } kCases[] = {
      {R"({"b":[1,-2,3.5,2.0,1e-7,18446744073709551616],)"
       R"("a":"\t/\"\u0001\u000b\u007f\u00e9","B":{},"":[]})",
       "{\"\":[],\"B\":{},\"a\":\"\\t\\/\\\"\\u0001\\u000b\\u007f\xC3\xA9\","
       "\"b\":[1,-2,3.500000,2,0,18446744073709551616]}"},
      {"[007,-,1.2.3,1-2,--1,1e3]", "[7,0,1.200000,1,0,1000]"},
      {"[18446744073709551615,-9223372036854775807,-9223372036854775808]",
       "[18446744073709551615,-9223372036854775807,-9223372036854775808]"},
      {"1.7976931348623157e308", Largest()},
      {" \t\r\n{ \"a\" : [ true , false , null ] } ", R"({"a":[true,false,null]})"},
      {R"(["\u0041\u07ff\uFFFF\ud83d\ude00\/\\\b\f\n\r"])",
       "[\"A\xDF\xBF\xEF\xBF\xBF\xF0\x9F\x98\x80\\/\\\\\\b\\f\\n\\r\"]"},
      {R"("\u0000")", R"("\u0000")"},
      {"\"\x7F\x80\xFF\"", "\"\\u007f\x80\xFF\""},
      {"123", "123"},
      {"{}xyz", "{}"},
      {"1 2", "1"},
      {R"({"a":"x","a":"y","b":[1],"b":[2],"c":{"d":1},"c":{}})", R"({"a":"y","b":[2],"c":{}})"},
      {Nested(256), Nested(256)},
  };
  for (const auto& [text, written] : kCases) {
    Value value;
    EXPECT_EQ(Parse(value, text), 0) << text;
    EXPECT_EQ(Serialized(value), written);
  }
}

TEST_F(ParserTest, RefusesWhatBreaksTheGrammar) {
  const std::string kCases[] = {"",
                                " \n",
                                "x",
                                "+1",
                                "1e309",
                                "[-1.5E+999]",
                                std::string(400, '9'),
                                ".5",
                                "tru",
                                "nul",
                                "falsE",
                                "[",
                                "[1,]",
                                "[,1]",
                                "[1 2]",
                                "[1}",
                                "{",
                                "{1:2}",
                                "{\"a\"}",
                                "{\"a\":}",
                                "{\"a\":1,}",
                                "{\"a\" 1}",
                                "{a:1}",
                                "'a'",
                                "\"a",
                                "\"a\\\"",
                                "\"a\tb\"",
                                "\"a\nb\"",
                                "\"a\0b\""s,
                                "\"\\x\"",
                                "\"\\u12x4\"",
                                "\"\\u12\"",
                                "\"\\u-123\"",
                                "\"\\udc00\"",
                                "\"\\ud83d\"",
                                "\"\\ud83d\\n\"",
                                "\"\\ud83d\\u0041\"",
                                Nested(257),
                                std::string(1000000, '['),
                                std::string(1000000, '{')};
  for (const std::string& text : kCases) {
    Value value;
    EXPECT_EQ(Parse(value, text), kSyntaxError) << text.substr(0, 20);
  }
}

TEST_F(ParserTest, EveryTruncationIsRefusedAndKeepsNothing) {
  const std::string text =
      R"([{"key": "long enough for a block", "n": [-1.5e3, true, null]}, "\ud83d\ude00"])";
  for (size_t length = 0; length < text.size(); length++) {
    Value value;
    EXPECT_EQ(Parse(value, text.substr(0, length)), kSyntaxError) << length;
  }
  Value value;
  memory_.peak = memory_.used;
  EXPECT_EQ(Parse(value, "[\"abc"), kSyntaxError);
  EXPECT_LT(memory_.peak, memory_.used + 4096);
}

TEST_F(ParserTest, ReplacesWhatTheValueHeld) {
  Value value = Parsed("[1]");
  EXPECT_EQ(Parse(value, "[2]"), 0);
  EXPECT_EQ(Serialized(value), "[2]");

  Value document = Parsed(R"({"a": "x"})");
  Value& member = *document.referValue("a");
  EXPECT_EQ(Parse(member, R"("y")"), 0);
  EXPECT_EQ(&member.getRoot(), &member);
  EXPECT_EQ(document["a"].getString(), "y");
}

TEST_F(ParserTest, AFullHeapGivesNullAndAllMemoryBack) {
  std::string numbers = "[1";
  while (numbers.size() < 3000000) numbers += ",1";
  numbers += "]";
  Value value;
  const size_t used = memory_.used;
  memory_.limit = 2000000;
  EXPECT_EQ(Parse(value, numbers), kOutOfMemory);
  EXPECT_EQ(value.getType(), ValueType::kNull);
  EXPECT_EQ(memory_.used, used);
  EXPECT_EQ(Parse(value, "[1]"), 0);
}

TEST_F(ParserTest, NoAllocationIsTakenForGranted) {
  const std::string text =
      R"({"a key of some length": [1, "a text of some length"], "b": {"c": 2.5}})";
  int64_t calls = 0;
  for (bool complete = false; !complete; calls++) {
    memory_.calls_left = calls;
    {
      Value document;
      if (Parse(document, text) == 0) {
        try {
          Value copy = document;
          copy.set(ValueType::kString);
          copy = document["b"];
          (*copy.referObject())["a new key of some length"] = document;
          String out;
          const int32_t result = copy.serialize(out);
          EXPECT_TRUE(result == 0 || result == kOutOfMemory) << result;
          complete = result == 0;
        } catch (int thrown) {
          EXPECT_EQ(thrown, -1);
        }
      } else {
        EXPECT_EQ(Parse(document, text), kOutOfMemory);
        EXPECT_EQ(document.getType(), ValueType::kNull);
      }
    }
    ASSERT_EQ(memory_.used, 0u) << calls;
  }
  EXPECT_GT(calls, 30);
}

// Gives a text to the parser, one character at a time. At the end of the text it returns `end`.
struct Source {
  std::string text;
  int32_t end;
  size_t position = 0;

  int32_t ParseTo(Value& value) {
    return Parser::parse(
        value,
        [](char& next, void* user_data) -> int32_t {
          auto& source = *static_cast<Source*>(user_data);
          if (source.position == source.text.size()) return source.end;
          next = source.text[source.position++];
          return 1;
        },
        this);
  }
};

TEST_F(ParserTest, ReadsFromAProvider) {
  const struct {
    std::string text;
    int32_t end;
    int32_t result;
    size_t taken;
  } kCases[] = {
      {"{\"a\": [\"\\u00e9\xFF\", 12]} rest", -7, 0, 22},
      {"12 34", -7, 0, 3},
      {"12", 0, 0, 2},
      {"12", -7, -7, 2},
      {"", -7, -7, 0},
      {"[1, ", -7, -7, 4},
      {R"(["ab)", -7, -7, 4},
      {R"(["ab)", 0, kSyntaxError, 4},
      {R"(["ab\u00)", -7, -7, 8},
      {"tr", -7, -7, 2},
      {"[1}...", -7, kSyntaxError, 3},
  };
  for (const auto& [text, end, result, taken] : kCases) {
    Source source{text, end};
    Value value;
    EXPECT_EQ(source.ParseTo(value), result) << text;
    EXPECT_EQ(source.position, taken) << text;
  }
}

class FileParserTest : public ParserTest {
 protected:
  int32_t ParseFile(Value& value, const std::string& content) {
    std::ofstream(device_.folder() / "root/file.json", std::ios::binary) << content;
    return Parser::parse(value, "/file.json");
  }
  TestDevice device_;
};

TEST_F(FileParserTest, ReadsThroughItsBuffer) {
  for (size_t length : {0, 508, 509, 510, 5000}) {
    Value value;
    EXPECT_EQ(ParseFile(value, "[\"" + std::string(length, 'x') + "\"]"), 0);
    EXPECT_EQ(value[0].getString().size(), length);
  }
  Value value;
  EXPECT_EQ(ParseFile(value, "12"), 0);
  EXPECT_EQ(value.getUInteger(), 12u);
  EXPECT_EQ(ParseFile(value, "[\"x"), kSyntaxError);
  EXPECT_EQ(ParseFile(value, ""), kSyntaxError);
  EXPECT_EQ(Parser::parse(value, "/none.json"), kNoFile);

  memory_.calls_left = 0;
  EXPECT_EQ(Parser::parse(value, "/file.json"), kOutOfMemory);
}

TEST(FileParser, NeedsABuffer) {
  WatchedAllocator memory;
  const InitParameter parameter = {.allocator = &memory};
  Initializer initializer;
  Value value;
  EXPECT_EQ(Parser::parse(value, "/file.json"), kNotInitialized);
  ASSERT_EQ(initializer.initialize(&parameter), 0);
  EXPECT_EQ(Parser::parse(value, "/file.json"), kNoFileBuffer);
}

}  // namespace
}  // namespace kro::Json
