// Parses a JSON text and builds a tree from it (json_value.h). A filter (json_parse.h) selects the
// parts of the text that go into the tree; kJsonAdmitAll selects everything.
#pragma once

#include <bitset>
#include <cstdint>
#include <memory>

#include "yn/ynext/json/json_parser.h"
#include "yn/ynext/json/json_value.h"

namespace kro::yn {

class JsonDocParser : public Object, private JsonParser::EventHandler {
 public:
  JsonDocParser(const KroYnAllocator* allocator, const JsonDef* def)
      : allocator_(allocator), def_(def) {}

  // Parses one whole document, and discards the tree of the one before. If the text ends early, the
  // tree holds everything up to there. Returns KRO_YN_EXT_ERROR_JSON_STRUCTURE if another document
  // follows.
  int32_t Parse(const char* text, uint32_t length);
  // Reads from `reader` to its end, and parses this as one whole document. `handle` can cancel the
  // reading.
  int32_t Parse(Handle* handle, StreamReader* reader);

  // Stores the root of the tree in `root`. It is an object or an array, and the caller has to
  // delete it. Returns KRO_YN_EXT_ERROR_JSON_STRUCTURE if there is no tree.
  int32_t GetResult(JsonValue** root);

 private:
  using ValueType = JsonParser::ValueType;

  int32_t onStartObject(uint32_t, uint32_t) override { return Open(JsonValue::TYPE_OBJECT); }
  int32_t onStartArray(uint32_t, uint32_t) override { return Open(JsonValue::TYPE_ARRAY); }
  int32_t onEndObject(uint32_t, uint32_t) override { return Close(); }
  int32_t onEndArray(uint32_t, uint32_t) override { return Close(); }
  int32_t onObjectName(uint32_t, uint32_t, const char* name) override;
  int32_t onObjectValue(uint32_t, uint32_t, const char*, ValueType type, const char* text) override;
  int32_t onArrayValue(uint32_t, uint32_t, int32_t, ValueType type, const char* text) override;

  int32_t ParseAfresh(auto... input);
  int32_t Open(JsonValue::ValueType type);
  int32_t Close();
  int32_t AddScalar(ValueType type, const char* text);
  int32_t Add(JsonValue::ValueType type, JsonValue** added);
  JsonValue* Member(const char* name);

  const KroYnAllocator* const allocator_;
  const JsonDef* const def_;
  std::unique_ptr<JsonValue> root_;
  JsonValue* container_ = nullptr;
  const char* name_ = nullptr;  // of the next value; a pointer into the parser's record
  // Shows quickly that a name is new to its object. Each member sets the bit whose number is the
  // hash of its object and its name, so a name whose bit is clear hasn't occurred before.
  std::bitset<8192> seen_;
};

}  // namespace kro::yn
