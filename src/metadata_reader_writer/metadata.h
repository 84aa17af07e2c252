// The record in which the attributes of a media item travel: an ordered list of keys with typed
// values.
//
//   Metadata record;
//   record.setField("title", Value::Text(title));
//   record.setField("filesize", Value::Integer(size));
//
// A record that has never had a field answers kNotSetUp where one whose fields were deleted answers
// kInvalid (metadata_error.h). Nothing here throws, and a record has no lock.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <functional>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "base/allocator.h"
#include "common_lib/json/value.h"
#include "metadata_reader_writer/metadata_error.h"

namespace kroMetadataReaderWriter {

// Owns nothing: texts and blocks lie with whoever has made it.
struct Value {
  enum Type : int32_t { kInteger = 0, kReal = 1, kText = 2, kBinary = 3 };

  static Value Integer(int64_t number) { return {kInteger, 8, {.integer = number}}; }
  static Value Real(double number) { return {kReal, 8, {.real = number}}; }
  static Value Text(std::string_view text) {
    return {kText, static_cast<uint32_t>(text.size()), {.pointer = text.data()}};
  }
  static Value Binary(std::span<const uint8_t> bytes) {
    return {kBinary, static_cast<uint32_t>(bytes.size()), {.pointer = bytes.data()}};
  }

  // Of a text: up to `size`, or to a zero byte before it.
  std::string_view text() const;
  // Of a block.
  std::span<const uint8_t> bytes() const {
    return {static_cast<const uint8_t*>(data.pointer), size};
  }

  int32_t type = kInteger;
  uint32_t size = 8;  // in bytes, without a text's terminator
  union {
    int64_t integer;
    double real;
    const void* pointer;
  } data = {};
};

class Metadata {
 public:
  using Allocate = void* (*)(size_t size);
  using Release = void (*)(void* block);
  // Anything but 0 ends the walk.
  using Visitor = std::function<int32_t(std::string_view key, const Value& value, bool last)>;

  static constexpr uint32_t kNotSet = 0xFFFFFFFF;

  // All that the record holds comes from `allocate`.
  explicit Metadata(Allocate allocate = malloc, Release release = free);
  // A copy takes the fields, as many as there is memory for, and none of the four numbers below.
  Metadata(const Metadata& other, Allocate allocate = malloc, Release release = free);
  Metadata& operator=(const Metadata& other);

  // Appends a copy, also when the key is there already. A text is terminated, and padded with zero
  // bytes up to its size. After a failure the record is as it was.
  int32_t setField(std::string_view key, const Value& value = {});
  // These mean the first field with the key. Keys and values that are handed out point into the
  // record, until their field is deleted.
  int32_t getValue(std::string_view key, Value& out) const;
  int32_t deleteField(std::string_view key);
  // As if it had never had a field.
  void clear();

  int32_t getFieldCount() const { return static_cast<int32_t>(fields_.size()); }
  // kNoFieldAtIndex past the end.
  int32_t getField(int32_t index, std::string_view& key, Value& out) const;
  // kInvalid past the end, where `last` is true as well.
  int32_t getField(int32_t index, std::string_view& key, Value& out, bool& last) const;
  int32_t iterateAllField(const Visitor& callback) const;

  // Keeps the fields whose keys `filter` has; all of them if it has never had any.
  int32_t _selectSubset(const Metadata& filter);

  // Sorts the fields into two other records, by whether a file of that type (media_type.h) has them
  // to read, or takes them. The check for reading passes on only the keys. `all_accepted` may be
  // null.
  int32_t checkReadField(uint32_t media_type, Metadata& accepted, Metadata& rejected,
                         bool* all_accepted) const;
  int32_t checkWriteField(uint32_t media_type, Metadata& accepted, Metadata& rejected,
                          bool* all_accepted) const;

  // Prints every value, credentials too.
  void dumpValue() const;

  // The JSON form (metadata_json.cc). Reading appends to the fields that the record has, and skips
  // those that it can't take.
  static int32_t Serialize(const Metadata& record, kro::Json::Value& out);
  static int32_t Deserialize(const kro::Json::Value& in, Metadata& record);

  // In a request they choose the parser; in an answer they tell what the file was.
  uint32_t parserId = kNotSet;
  uint32_t mimeType = kNotSet;
  uint32_t mimeTypeFormatVersion = 0;
  uint32_t promoterFormatVersion = 0;

 private:
  enum class Access { kRead, kWrite };

  struct Field {
    std::unique_ptr<char, Release> block;  // the key, then the text or the bytes
    std::string_view key;
    Value value;
  };

  struct Heap {
    Allocate malloc;
    Release free;
    bool operator==(const Heap&) const = default;
  };
  using Fields = std::vector<Field, base::Allocator<Field, Heap>>;

  Field MakeField(std::string_view key, Value value) const;
  Fields::const_iterator Find(std::string_view key) const;
  int32_t Check(Access access, uint32_t media_type, Metadata& accepted, Metadata& rejected,
                bool* all_accepted) const;

  Fields fields_;
  bool had_fields_ = false;
};

}  // namespace kroMetadataReaderWriter
