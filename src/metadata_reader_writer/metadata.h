// The record that holds the attributes of a media item. It is an ordered list of fields, and each
// field has a key and a typed value. Nothing in this process makes such records: they are for the
// main system's uploads.
//
//   Metadata record;
//   record.setField("title", Value::Text(title));
//   record.setField("filesize", Value::Integer(size));
//
// When a field is not found, the functions return kInvalid, or kNotSetUp if the record has had no
// field since it was made or cleared. Nothing here throws, and a record has no lock.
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

// A value. It does not own its text or block of bytes; these must stay valid while the value is
// used.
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

  // Returns a text, which ends after `size` bytes or before a zero byte.
  std::string_view text() const;
  std::span<const uint8_t> bytes() const {
    return {static_cast<const uint8_t*>(data.pointer), size};
  }

  int32_t type = kInteger;
  uint32_t size = 8;  // in bytes, without the final NUL of a text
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
  // iterateAllField calls this for each field, until it returns anything but 0.
  using Visitor = std::function<int32_t(std::string_view key, const Value& value, bool last)>;

  static constexpr uint32_t kNotSet = 0xFFFFFFFF;

  // Makes an empty record. All memory for its fields comes from `allocate`.
  explicit Metadata(Allocate allocate = malloc, Release release = free);
  // Copies the fields of another record, but not `parserId` and the other three numbers. If there
  // is not enough memory, the last fields are missing.
  Metadata(const Metadata& other, Allocate allocate = malloc, Release release = free);
  // Replaces the fields with copies of another record's, as the copy constructor does.
  Metadata& operator=(const Metadata& other);

  // Adds a copy of the value at the end, even if there is a field with this key already. After a
  // failure the record is as it was.
  int32_t setField(std::string_view key, const Value& value = {});
  // Reads the value of the first field with this key. A text or block stays in the record, and is
  // valid until the field is deleted.
  int32_t getValue(std::string_view key, Value& out) const;
  // Deletes the first field with this key.
  int32_t deleteField(std::string_view key);
  // Deletes all fields. The record is then like a new one.
  void clear();

  int32_t getFieldCount() const { return static_cast<int32_t>(fields_.size()); }
  // Reads the field at a position. Returns kNoFieldAtIndex if there is none.
  int32_t getField(int32_t index, std::string_view& key, Value& out) const;
  // Reads the field at a position, and stores in `last` whether it is the last one. If there is no
  // field at this position, returns kInvalid and sets `last` to true. For a record that has had no
  // field since it was made or cleared, returns kNotSetUp and leaves `last` unchanged.
  int32_t getField(int32_t index, std::string_view& key, Value& out, bool& last) const;
  // Calls `callback` for all fields in order.
  int32_t iterateAllField(const Visitor& callback) const;

  // Deletes the fields whose keys are not in `filter`. If `filter` has never had a field, all
  // fields stay.
  int32_t _selectSubset(const Metadata& filter);

  // Finds out which of these fields a file of the given type (media_type.h) has. The keys of those
  // that it has go to `accepted`, and the other keys to `rejected`. `all_accepted` may be null.
  int32_t checkReadField(uint32_t media_type, Metadata& accepted, Metadata& rejected,
                         bool* all_accepted) const;
  // Finds out which of these fields can be written into a file of the given type. Those go to
  // `accepted`, and the other fields to `rejected`. `all_accepted` may be null.
  int32_t checkWriteField(uint32_t media_type, Metadata& accepted, Metadata& rejected,
                          bool* all_accepted) const;

  // Logs all fields, including credentials.
  void dumpValue() const;

  // Writes a record as JSON (metadata_json.cc).
  static int32_t Serialize(const Metadata& record, kro::Json::Value& out);
  // Reads a record from JSON. The fields are added to those that the record already has. Fields
  // that can't be read are skipped.
  static int32_t Deserialize(const kro::Json::Value& in, Metadata& record);

  // The parser to be used, or the one that was used. If it is not set, `mimeType` or the file's
  // extension decides.
  uint32_t parserId = kNotSet;
  // The media type of the file.
  uint32_t mimeType = kNotSet;
  // This number and the next are stored with the record, but nothing here uses them.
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
