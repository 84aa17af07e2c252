#include "common_lib/json/value.h"

#include <cmath>
#include <limits>

#include "common_lib/json/json_error.h"
#include "json_fixture.h"

namespace kro::Json {
namespace {

using namespace std::string_literals;
using namespace std::string_view_literals;

using ValueTest = JsonTest;

TEST_F(ValueTest, TakesItsTypeFromWhatItIsMadeOf) {
  const struct {
    Value value;
    ValueType type;
    std::string_view text;
    bool truth;
  } kCases[] = {
      {{}, ValueType::kNull, "null", false},
      {true, ValueType::kBoolean, "true", true},
      {0, ValueType::kInteger, "0", false},
      {int64_t{INT64_MIN}, ValueType::kInteger, "-9223372036854775808", true},
      {-5LL, ValueType::kInteger, "-5", true},
      {2U, ValueType::kUInteger, "2", true},
      {uint64_t{UINT64_MAX}, ValueType::kUInteger, "18446744073709551615", true},
      {0.0, ValueType::kReal, "0", false},
      {2.25F, ValueType::kReal, "2.250000", true},
      {std::nan(""), ValueType::kReal, "nan", true},
      {1e22, ValueType::kReal, "10000000000000000000000", true},
      {"", ValueType::kString, "", false},
      {"a\"b", ValueType::kString, "a\"b", true},
      {String("text"), ValueType::kString, "text", true},
      {Value("a\0b"s), ValueType::kString, "a\0b"sv, true},
      {Array(), ValueType::kArray, "array", true},
      {Object(), ValueType::kObject, "object", true},
      {ValueType::kUInteger, ValueType::kUInteger, "0", false},
  };
  for (const auto& [value, type, text, truth] : kCases) {
    String out;
    value.toString(out);
    EXPECT_EQ(value.getType(), type) << out;
    EXPECT_EQ(bool(value), truth) << out;
    EXPECT_EQ(out, text);
  }
  String longest;
  Value(-std::numeric_limits<double>::max()).toString(longest);
  EXPECT_EQ(longest.size(), 310u);
}

TEST_F(ValueTest, AnEnumeratorIsAnInteger) {
  enum { kSeven = 7 };
  EXPECT_EQ(Value(kSeven).getType(), ValueType::kInteger);
  EXPECT_EQ(Value(kSeven).getInteger(), 7);
}

TEST_F(ValueTest, ReadsNeverFail) {
  const Value document = Parsed(R"({"list": [-1, 2.5, "x"], "yes": true, "": null})");
  EXPECT_EQ(document["list"][0].getInteger(), -1);
  EXPECT_EQ(document["list"][0].getUInteger(), UINT64_MAX);
  EXPECT_EQ(document["list"][1].getReal(), 2.5);
  EXPECT_EQ(document["list"][2].getString(), "x");
  EXPECT_EQ(document[1].count(), 3u) << "members count in key order";
  EXPECT_TRUE(document["yes"].getBoolean());

  for (const Value* missing : {&document["none"], &document["list"][3], &document["yes"]["deeper"],
                               &document[-1], &document["none"]["deeper"][7]}) {
    EXPECT_EQ(missing->getType(), ValueType::kNull);
    EXPECT_EQ(&missing->getRoot(), &document);
  }
  const Value& text = document["list"][2];
  EXPECT_EQ(text.getInteger(), 0);
  EXPECT_EQ(text.getUInteger(), 0u);
  EXPECT_EQ(text.getReal(), 0);
  EXPECT_FALSE(text.getBoolean());
  EXPECT_TRUE(text.getArray().empty());
  EXPECT_TRUE(text.getObject().empty());
  EXPECT_EQ(text.count(), 0u);
  EXPECT_EQ(document.getString(), "");
}

TEST_F(ValueTest, RefersToWhatItHolds) {
  Value document = Parsed(R"({"n": 1, "list": []})");
  *document.referValue("n")->referInteger() = -7;
  document.referValue("list")->referArray()->push_back("new");
  (*document.referObject())["b"] = false;
  *document.referValue("b")->referBoolean() = true;
  EXPECT_EQ(Serialized(document), R"({"b":true,"list":["new"],"n":18446744073709551609})");

  EXPECT_EQ(document.referValue("none"), nullptr);
  EXPECT_EQ(document.referValue(3), nullptr);
  EXPECT_EQ(document.referArray(), nullptr);
  EXPECT_EQ(document.referValue("n")->referString(), nullptr);
  EXPECT_EQ(document.referValue("n")->referReal(), nullptr);
}

TEST_F(ValueTest, SettingTheTypeItHasKeepsThePayload) {
  Value value = Parsed("[1,2]");
  value.set(ValueType::kArray);
  EXPECT_EQ(value.count(), 2u);
  value.set(ValueType::kObject);
  EXPECT_EQ(value.count(), 0u);
}

TEST_F(ValueTest, CanBeReplacedByAPartOfItself) {
  Value value = Parsed(R"({"a": {"b": [1, {"c": "deep"}]}})");
  value = value["a"];
  value.set(value.getObject());
  value = std::move(*value.referValue("b"));
  value.set(value.getArray());
  EXPECT_EQ(Serialized(value), R"([1,{"c":"deep"}])");
}

// A lookup that finds nothing goes from the value up to its root. If a value still pointed to a
// parent that is gone, the sanitizer would notice that here.
TEST_F(ValueTest, ChildrenFollowWhatHoldsThem) {
  Value kept;
  {
    Value document = Parsed(R"({"a": {"x": 1}})");
    Value list = Parsed("[[2]]");
    document.swap(list);
    EXPECT_EQ(&document[0].getRoot(), &document);
    EXPECT_EQ(&list["a"].getRoot(), &list);
    kept = std::move(list);
  }
  EXPECT_EQ(&kept["a"].getRoot(), &kept);
  EXPECT_EQ(kept["a"]["missing"].getType(), ValueType::kNull);

  const Value copy = kept;
  EXPECT_EQ(&copy["a"].getRoot(), &copy["a"]) << "copies learn their place when serialised";
}

const Value& GiveUserData(ValueType, const Value*, void* user_data) {
  return *static_cast<const Value*>(user_data);
}

TEST_F(ValueTest, ARootSuppliesMissingValues) {
  Value document = Parsed(R"({"a": [null]})");
  static const Value* asked_parent;
  Value fallback = "fallback";
  const auto callback = [](ValueType wanted, const Value* parent, void* user_data) -> const Value& {
    EXPECT_EQ(wanted, ValueType::kString);
    asked_parent = parent;
    return *static_cast<const Value*>(user_data);
  };
  EXPECT_EQ(document.setNullAccessCallBack(callback, &fallback), 0);
  EXPECT_EQ(document["a"]["none"].getString(), "fallback");
  EXPECT_EQ(asked_parent, &document);
  EXPECT_EQ(document["a"][0].getString(), "fallback");
  EXPECT_EQ(asked_parent, &document["a"]);

  EXPECT_EQ(document.referValue("a")->setNullAccessCallBack(callback, &fallback), kNoRoot);
  EXPECT_EQ(fallback.setNullAccessCallBack(callback, &fallback), kNoRoot);

  Serialized(document);
  EXPECT_EQ(document["none"].getString(), "") << "serialising removes the callback";
}

TEST_F(ValueTest, ACallbackThatAnswersWithNullEndsTheSearch) {
  Value first = Parsed("null");
  Value second = Parsed("null");
  first.setNullAccessCallBack(GiveUserData, &first);
  EXPECT_EQ(first.getString(), "");
  first.setNullAccessCallBack(GiveUserData, &second);
  second.setNullAccessCallBack(GiveUserData, &first);
  EXPECT_EQ(first.getInteger(), 0);
}

TEST_F(ValueTest, AReceiverTakesTheTextAwayOrStopsIt) {
  Value document = Parsed(R"({"a": [1, "b"], "c": {}})");
  struct Output {
    std::string text;
    int calls = 0;
    int stop_at = 0;
  };
  const auto take = [](String& out, void* user_data) -> int32_t {
    auto& output = *static_cast<Output*>(user_data);
    output.text += out;
    out.clear();
    return ++output.calls == output.stop_at ? -3 : output.calls;
  };
  String out;
  Output whole;
  EXPECT_EQ(document.serialize(out, take, &whole), 8);
  EXPECT_EQ(whole.text, R"({"a":[1,"b"],"c":{}})");

  const char* const kStoppedTexts[] = {"{", R"({"a":[)", R"({"a":[1)", R"({"a":[1,"b")"};
  for (int calls = 1; calls <= 4; calls++) {
    Output stopped;
    stopped.stop_at = calls;
    EXPECT_EQ(document.serialize(out, take, &stopped), -3);
    EXPECT_EQ(stopped.text, kStoppedTexts[calls - 1]);
    EXPECT_EQ(out, "");
  }
}

TEST(Initializer, OneIsInChargeAtATime) {
  WatchedAllocator memory;
  const InitParameter parameter = {.allocator = &memory};
  Value number = 1;
  String out;
  EXPECT_EQ(number.serialize(out), kNotInitialized);
  EXPECT_EQ(Parser::parse(number, "2", 1), kNotInitialized);
  EXPECT_EQ(number.getInteger(), 1);
  EXPECT_THROW(Value("text"), int);

  Initializer second;
  {
    Initializer first;
    EXPECT_EQ(first.terminate(), kNotInitialized);
    EXPECT_EQ(first.initialize(&parameter), 0);
    EXPECT_EQ(first.initialize(&parameter), kAlreadyInitialized);
    EXPECT_EQ(second.initialize(&parameter), kAlreadyInitialized);
    EXPECT_EQ(second.terminate(), kNotInitialized);
    EXPECT_EQ(Value("text").getString(), "text");
  }
  EXPECT_EQ(memory.used, 0u);
  EXPECT_EQ(second.initialize(&parameter), 0);
  EXPECT_EQ(second.terminate(), 0);
}

}  // namespace
}  // namespace kro::Json
