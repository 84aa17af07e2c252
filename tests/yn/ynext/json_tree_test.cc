// Tests of JSON trees: reading, changing and writing them.
#include "support/code.h"
#include "yn/ynext/json/json_doc_builder.h"
#include "yn/ynext/json/json_doc_parser.h"
#include "yn/ynext/test_allocator.h"

namespace kro::yn {
namespace {

using std::string;

const string kDocument =
    R"({"a":1,"b":[true,null,"x",[{}]],"c":{"d":-2.5e3,"a name that needs a block of its own":)"
    R"("a text that needs a block of its own"}})";

string Text(const JsonValue* value) {
  const JsonDocBuilder builder(value);
  std::vector<char> text(builder.BuildBufSize());
  EXPECT_EQ(Code(builder.Build(text.data(), text.size() - 1, nullptr)), 0x80559e0d);
  EXPECT_EQ(builder.Build(text.data(), text.size(), nullptr), 0);
  return text.data();
}

class JsonTreeTest : public testing::Test {
 protected:
  std::unique_ptr<JsonValue> Parse(const string& text) {
    JsonValue* root = nullptr;
    EXPECT_EQ(parser_.Parse(text.data(), text.size()), 0);
    EXPECT_EQ(parser_.GetResult(&root), 0);
    return std::unique_ptr<JsonValue>(root);
  }

  TestAllocator allocator_;
  JsonDocParser parser_{&allocator_, &kJsonAdmitAll};
};

TEST_F(JsonTreeTest, ADocumentIsReadAndWrittenBackAsItWas) {
  const auto root = Parse(kDocument);
  EXPECT_EQ(Text(root.get()), kDocument);
  EXPECT_EQ(root->GetField("A"), nullptr);
  EXPECT_EQ(root->GetField("a")->GetString(), nullptr);
  const JsonArray* array = root->GetField("b")->GetArray();
  const JsonValue* item;
  ASSERT_EQ(array->GetItem(2, &item), 0);
  EXPECT_STREQ(item->GetStr(), "x");
  EXPECT_EQ(Code(array->GetItem(array->GetItemNum(), &item)), 0x80559e0e);
  EXPECT_EQ(Code(array->GetItem(-1, &item)), 0x80559e0e);
  JsonValue* again;
  EXPECT_EQ(Code(parser_.GetResult(&again)), 0x80559e0c);
}

TEST_F(JsonTreeTest, OfTwoMembersWithOneNameTheLastCounts) {
  string members;
  for (int i = 0; i < 6000; ++i) {
    members += ",\"" + std::to_string(i % 3000) + "\":" + std::to_string(i);
  }
  const auto object = Parse("{" + members.substr(1) + "}");
  EXPECT_EQ(object->GetFieldNum(), 3000);
  EXPECT_STREQ(object->GetField("7")->GetNumStr(), "3007");
}

TEST_F(JsonTreeTest, OddTextsGiveATreeOrAFailure) {
  EXPECT_EQ(Text(Parse(R"({"a":{"b":1},"c":2,"a":[3]})").get()), R"({"a":[3],"c":2})");
  EXPECT_EQ(Text(Parse(R"({"a":nul,"b":[1,{"c":)").get()), R"({"b":[1,{}]})");
  EXPECT_EQ(Code(parser_.Parse("{}{}", 4)), 0x80559e0c);
  JsonValue* root;
  EXPECT_EQ(parser_.Parse("42", 2), 0);
  EXPECT_EQ(Code(parser_.GetResult(&root)), 0x80559e0c);
}

TEST_F(JsonTreeTest, MembersAreSetByTheirWholeNameAndKeepTheirPlace) {
  JsonObject object(&allocator_, JsonValue::TYPE_OBJECT);
  JsonNumber* number;
  object.SetField("ab", true);
  object.SetField("a", "text");
  object.SetField("max", UINT64_MAX);
  object.SetField("a", -42, &number);
  object.SetField("\t/\x01\"", "\\\x1f\x7fé");
  EXPECT_EQ(Text(&object), R"({"ab":true,"a":-42,"max":18446744073709551615,)"
                           R"("\t\/\u0001\"":"\\\u001F)"
                           "\x7fé\"}");
  int64_t value;
  EXPECT_EQ(number->Get(&value), 0);
  EXPECT_EQ(value, -42);
  EXPECT_EQ(Code(object.GetField("max")->Get(&value)), 0x8055800e);
}

TEST_F(JsonTreeTest, AValueMayBeSetFromItsOwnTree) {
  const auto root = Parse(R"({"a":{"b":["a text that needs a block of its own"]}})");
  ASSERT_EQ(root->Set(root.get()), 0);
  ASSERT_EQ(root->Set(root->GetField("a")), 0);
  JsonValue* text;
  ASSERT_EQ(root->GetField("b")->GetItem(0, &text), 0);
  ASSERT_EQ(text->Set(text->GetStr() + 20), 0);
  ASSERT_EQ(root->SetField("b", text), 0);
  ASSERT_EQ(root->SetField("c", root.get()), 0);
  EXPECT_EQ(Text(root.get()), R"({"b":"block of its own","c":{"b":"block of its own"}})");
  EXPECT_EQ(root->GetField("c")->GetField("b")->GetParent()->GetParent(), root.get());
}

TEST_F(JsonTreeTest, WithoutMemoryNothingChangesAndNothingIsLost) {
  const auto source = Parse(kDocument);
  const auto target = Parse(R"({"a":[]})");
  const std::function<int32_t()> changes[] = {
      [&] { return parser_.Parse(kDocument.data(), kDocument.size()); },
      [&] { return target->GetField("a")->AddItem(source.get()); },
      [&] { return target->SetField("a", source.get()); },
      [&] { return target->SetField("a new name that needs a block", source.get()); },
      [&] { return target->Set(source.get()); },
  };
  for (const auto& change : changes) {
    const string before = Text(target.get());
    for (int allocations = 0;; ++allocations) {
      allocator_.left = allocations;
      const uint32_t result = change();
      if (result == 0) break;
      ASSERT_EQ(result, 0x80559e09);
      ASSERT_EQ(Text(target.get()), before);
    }
  }
  EXPECT_EQ(Text(target.get()), kDocument);
}

TEST_F(JsonTreeTest, AStreamIsReadToItsEnd) {
  struct Reader : StreamReader {
    int32_t Read(Handle*, void* buffer, uint32_t size, uint32_t* read) override {
      *read = text.copy(static_cast<char*>(buffer), size);
      text.erase(0, *read);
      return *read == 0 ? result_at_end : 0;
    }
    string text = "[" + string(5000, ' ') + "1]";
    int32_t result_at_end = 0;
  } reader;
  JsonValue* root;
  ASSERT_EQ(parser_.Parse(nullptr, &reader), 0);
  ASSERT_EQ(parser_.GetResult(&root), 0);
  EXPECT_EQ(Text(std::unique_ptr<JsonValue>(root).get()), "[1]");
  reader.result_at_end = -5;
  EXPECT_EQ(parser_.Parse(nullptr, &reader), -5);
}

}  // namespace
}  // namespace kro::yn
