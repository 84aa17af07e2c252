#include "metadata_reader_writer/metadata.h"

#include "common_lib/json/json_manager.h"
#include "common_lib/json/parser.h"
#include "metadata_reader_writer/fields.h"
#include "metadata_reader_writer/media_type.h"
#include "support/code.h"

namespace kroMetadataReaderWriter {
namespace {

Metadata WithKeys(std::initializer_list<const char*> keys) {
  Metadata record;
  for (const char* key : keys) record.setField(key, Value::Integer(1));
  return record;
}

TEST(Metadata, AKeySetTwiceIsThereTwice) {
  Metadata record;
  Value value;
  EXPECT_EQ(Code(record.getValue("title", value)), 0x809d4011);
  EXPECT_EQ(Code(record.deleteField("title")), 0x809d4011);
  record.setField("title", Value::Text("one"));
  record.setField("title", Value::Text("two"));
  EXPECT_EQ(record.getFieldCount(), 2);
  for (const char* text : {"one", "two"}) {
    ASSERT_EQ(record.getValue("title", value), 0);
    EXPECT_STREQ(static_cast<const char*>(value.data.pointer), text);
    EXPECT_EQ(record.deleteField("title"), 0);
  }
  EXPECT_EQ(Code(record.getValue("title", value)), 0x809d4002);
  EXPECT_EQ(Code(record.deleteField("title")), 0x809d4002);
  EXPECT_EQ(record.iterateAllField([](auto...) { return ADD_FAILURE(), 0; }), 0);
  EXPECT_EQ(Code(record.setField("odd", {.type = 4})), 0x809d4002);
}

TEST(Metadata, FieldsKeepTheirOrderAndTheirPlaceWhileItGrows) {
  Metadata record;
  record.setField("first", Value::Text("x"));
  Value first;
  record.getValue("first", first);
  for (int i = 1; i < 1000; ++i) record.setField(std::to_string(i), Value::Integer(i));
  EXPECT_EQ(first.text(), "x");

  int seen = 0;
  record.iterateAllField([&](std::string_view key, const Value& value, bool last) {
    EXPECT_TRUE(seen == 0 || (key == std::to_string(seen) && value.data.integer == seen));
    EXPECT_EQ(last, ++seen == 1000);
    return 0;
  });
  EXPECT_EQ(seen, 1000);
  EXPECT_EQ(record.iterateAllField([&](auto...) { return ++seen; }), 0);
  EXPECT_EQ(seen, 1001);

  std::string_view key;
  bool last;
  for (const int outside : {-1, 1000}) {
    EXPECT_EQ(Code(record.getField(outside, key, first)), 0x809d4006);
    EXPECT_EQ(Code(record.getField(outside, key, first, last)), 0x809d4002);
  }
}

TEST(Metadata, ATextIsReadToItsEndAndPaddedToItsSize) {
  Metadata record;
  const std::vector<char> text = {'a', 'b', '\0'};
  record.setField("t", {Value::kText, 6, {.pointer = text.data()}});
  Value value;
  record.getValue("t", value);
  EXPECT_THAT(value.bytes(), testing::ElementsAre('a', 'b', 0, 0, 0, 0));
}

TEST(Metadata, AssignmentTakesOnlyTheFields) {
  Metadata record = WithKeys({"a", "b"});
  record.parserId = 7;
  record = *&record;
  Metadata copy = WithKeys({"old"});
  copy = record;
  EXPECT_EQ(Fields(copy), "a=1 b=1 ");
  EXPECT_EQ(copy.parserId, 0xFFFFFFFF);
}

TEST(Metadata, AFailedAllocationLeavesItAsItWas) {
  static int left, held;
  const auto allocate = [](size_t size) { return left-- > 0 ? (++held, malloc(size)) : nullptr; };
  const auto release = [](void* block) { --held, free(block); };
  for (int allowed = 0; allowed < 8; ++allowed) {
    left = allowed;
    {
      Metadata record(allocate, release);
      std::string expected;
      int32_t result;
      while ((result = record.setField("k", Value::Text("v"))) == 0) expected += "k=v ";
      EXPECT_EQ(Code(result), 0x809d4001);
      EXPECT_EQ(Fields(record), expected);
    }
    EXPECT_EQ(held, 0);
  }
}

TEST(Metadata, ASubsetHasTheKeysOfItsFilter) {
  Metadata record = WithKeys({"a", "b", "c", "d"});
  EXPECT_EQ(record._selectSubset(Metadata()), 0);
  EXPECT_EQ(record.getFieldCount(), 4);
  EXPECT_EQ(record._selectSubset(WithKeys({"d", "x", "a"})), 0);
  EXPECT_EQ(record.getFieldCount(), 2);
  EXPECT_EQ(Fields(record), "a=1 d=1 ");
  EXPECT_EQ(Code(Metadata()._selectSubset(record)), 0x809d4011);
}

TEST(Metadata, FieldsAreSortedByWhatTheMediaTypeHas) {
  const Metadata record = WithKeys({"title", "width", "comment", "mpo_type"});
  const struct {
    decltype(&Metadata::checkReadField) check;
    uint32_t type;
    const char* accepted;
    const char* rejected;
  } cases[] = {
      {&Metadata::checkWriteField, 0x20001, "title=1 comment=1 ", "width=1 mpo_type=1 "},
      {&Metadata::checkReadField, 0x20001, "title=0 width=0 comment=0 ", "mpo_type=0 "},
      {&Metadata::checkWriteField, 0x4000B, "", "title=1 width=1 comment=1 mpo_type=1 "},
      {&Metadata::checkReadField, 0x4000B, "title=0 width=0 mpo_type=0 ", "comment=0 "},
  };
  Metadata accepted, rejected;
  bool all = true;
  for (const auto& each : cases) {
    EXPECT_EQ((record.*each.check)(each.type, accepted, rejected, &all), 0);
    EXPECT_EQ(Fields(accepted), each.accepted);
    EXPECT_EQ(Fields(rejected), each.rejected);
    EXPECT_FALSE(all);
  }
  EXPECT_EQ(WithKeys({"title"}).checkWriteField(0x20001, accepted, rejected, &all), 0);
  EXPECT_TRUE(all);
  EXPECT_EQ(Code(record.checkReadField(0x20002, accepted, rejected, &all)), 0x809d4011);
}

class MetadataJson : public testing::Test {
 protected:
  MetadataJson() { jsonInit(); }

  static std::string TextOf(const Metadata& record) {
    kro::Json::Value document;
    EXPECT_EQ(Metadata::Serialize(record, document), 0);
    kro::Json::String text;
    document.serialize(text);
    return text.c_str();
  }
  static void Read(const std::string& text, Metadata& record) {
    kro::Json::Value document;
    ASSERT_EQ(kro::Json::Parser::parse(document, text.data(), text.size()), 0);
    EXPECT_EQ(Metadata::Deserialize(document, record), 0);
  }
};

TEST_F(MetadataJson, EveryTypeComesBack) {
  const uint8_t bytes[] = {0, 1, 2, 0xFF};
  Metadata record;
  record.setField("b", Value::Binary(bytes));
  EXPECT_EQ(TextOf(record),
            R"({"field_list":[{"data":"AAEC\/w==","key":"b","size":9,"type":3}],)"
            R"("mimeType":4294967295,"mimeTypeFormatVersion":0,"parserId":4294967295,)"
            R"("promoterFormatVersion":0})");

  record.setField("i", Value::Integer(-5));
  record.setField("r", Value::Real(-2));
  record.setField("t", Value::Text("a\"b"));
  record.parserId = 3;
  Metadata copy;
  Read(TextOf(record), copy);
  EXPECT_EQ(TextOf(copy), TextOf(record));
  Value value;
  copy.getValue("b", value);
  EXPECT_THAT(value.bytes(), testing::ElementsAreArray(bytes));
}

TEST_F(MetadataJson, ASizeIsNotTrusted) {
  Metadata record;
  Read(R"({"field_list":[{"key":"long","type":2,"size":4000000000,"data":"abc"},
                         {"key":"cut","type":2,"size":2,"data":"abc"},
                         {"key":"odd","type":4,"size":8,"data":1}]})",
       record);
  EXPECT_EQ(Fields(record), "long=abc cut=ab ");
  Read(R"({"field_list":[{"key":"b","type":3,"size":4000000000,"data":"AAEC"}]})", record);
  for (const char* key : {"long", "b"}) {
    Value value;
    record.getValue(key, value);
    EXPECT_EQ(value.size, 3u);
  }
}

TEST_F(MetadataJson, AFullHeapIsACode) {
  Metadata record;
  record.setField("t", Value::Text(std::string(3 << 20, 'x')));
  kro::Json::Value document;
  EXPECT_EQ(Code(Metadata::Serialize(record, document)), 0x809d4001);
}

TEST(MediaType, KnowsTwoTypesByTheirExactNames) {
  uint32_t code = 0;
  std::string_view text;
  EXPECT_EQ(kroMediaType::getInt("video/mp4", code), 0);
  EXPECT_EQ(Code(kroMediaType::getInt("IMAGE/JPEG", code)), 0x87654301);
  EXPECT_EQ(code, 0x4000Bu);
  EXPECT_EQ(kroMediaType::getString(0x20001, text), 0);
  EXPECT_EQ(text, "image/jpeg");
  EXPECT_EQ(kroMediaType::getExtension(0x20001, text), 0);
  EXPECT_EQ(Code(kroMediaType::getString(0x20002, text)), 0x87654301);
  EXPECT_EQ(text, "jpeg");
}

}  // namespace
}  // namespace kroMetadataReaderWriter
