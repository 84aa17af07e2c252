// JSON documents as trees, for one thread at a time.
//
// A container owns what it holds, and what is put into it is copied. All memory comes from the
// value's allocator; without it a call gives KRO_YN_EXT_ERROR_OUT_OF_MEMORY and changes nothing.
//
// An operation of one type on a value of another is fatal. So what came from outside is taken
// through GetString and its kin, which give null for another type.
#pragma once

#include <cstdint>
#include <string_view>

#include "yn/ynext/memory/object.h"
#include "yn/ynext/yn_error.h"

namespace kro::yn {

// A value may change its type, so the typed views are names of the one class: they say which of
// its operations may be used.
class JsonValue;
using JsonNull = JsonValue;
using JsonBool = JsonValue;
using JsonNumber = JsonValue;
using JsonString = JsonValue;
using JsonArray = JsonValue;
using JsonObject = JsonValue;

class JsonValue : public Object {
 public:
  enum ValueType : int32_t {
    TYPE_NULL,
    TYPE_BOOL,
    TYPE_NUMBER,
    TYPE_STRING,
    TYPE_ARRAY,
    TYPE_OBJECT,
  };

  // False, 0 or empty.
  JsonValue(const KroYnAllocator* allocator, ValueType type)
      : allocator_(allocator), m_type(type) {}
  ~JsonValue() override;
  JsonValue(const JsonValue&) = delete;
  JsonValue& operator=(const JsonValue&) = delete;

  ValueType GetType() const { return m_type; }
  JsonValue* GetParent() const { return parent_; }
  // Makes it null.
  void Clear();
  // The caller's to delete; null without memory.
  JsonValue* Clone(const KroYnAllocator* allocator) const;

  // Makes it a copy of `other`, which may be any part of the same tree; of null, an empty value.
  int32_t Set(const JsonValue* other);
  int32_t SetBool(const JsonBool* other) { return SetAs(TYPE_BOOL, other); }
  int32_t SetNumber(const JsonNumber* other) { return SetAs(TYPE_NUMBER, other); }
  int32_t SetString(const JsonString* other) { return SetAs(TYPE_STRING, other); }
  int32_t SetArray(const JsonArray* other) { return SetAs(TYPE_ARRAY, other); }
  int32_t SetObject(const JsonObject* other) { return SetAs(TYPE_OBJECT, other); }

  JsonNull* GetNull() { return As(TYPE_NULL); }
  JsonBool* GetBool() { return As(TYPE_BOOL); }
  JsonNumber* GetNumber() { return As(TYPE_NUMBER); }
  JsonString* GetString() { return As(TYPE_STRING); }
  JsonArray* GetArray() { return As(TYPE_ARRAY); }
  JsonObject* GetObject() { return As(TYPE_OBJECT); }
  const JsonNull* GetNull() const { return As(TYPE_NULL); }
  const JsonBool* GetBool() const { return As(TYPE_BOOL); }
  const JsonNumber* GetNumber() const { return As(TYPE_NUMBER); }
  const JsonString* GetString() const { return As(TYPE_STRING); }
  const JsonArray* GetArray() const { return As(TYPE_ARRAY); }
  const JsonObject* GetObject() const { return As(TYPE_OBJECT); }

  // Booleans.
  int32_t Set(bool flag);
  bool Get() const;

  // Numbers are kept as texts, and converted as util/number_text.h does it when they are read.
  int32_t Set(int32_t number) { return Set(int64_t{number}); }
  int32_t Set(uint32_t number) { return Set(uint64_t{number}); }
  int32_t Set(int64_t number);
  int32_t Set(uint64_t number);
  int32_t Get(int32_t* number) const;
  int32_t Get(uint32_t* number) const;
  int32_t Get(int64_t* number) const;
  int32_t Get(uint64_t* number) const;
  const char* GetNumStr() const;

  // The text of a number or of a string; null is an empty one.
  int32_t Set(const char* text);

  // Strings.
  const char* GetStr() const;
  int32_t GetStr(char* buffer, uint32_t size) const;

  // Arrays. Here and below `added`, unless null, receives the stored value.
  int32_t AddItem(const JsonValue* item, JsonValue** added = nullptr);
  int32_t GetItemNum() const;
  // KRO_YN_EXT_ERROR_OUT_OF_RANGE.
  int32_t GetItem(int32_t index, const JsonValue** item) const;
  int32_t GetItem(int32_t index, JsonValue** item);

  // Objects. Names match exactly; a member that is set again keeps its place.
  int32_t SetField(const char* name, const JsonValue* value, JsonValue** added = nullptr);
  int32_t SetField(const char* name, const char* text, JsonString** added = nullptr);
  int32_t SetField(const char* name, bool flag, JsonBool** added = nullptr);
  int32_t SetField(const char* name, int32_t number, JsonNumber** added = nullptr);
  int32_t SetField(const char* name, uint32_t number, JsonNumber** added = nullptr);
  int32_t SetField(const char* name, int64_t number, JsonNumber** added = nullptr);
  int32_t SetField(const char* name, uint64_t number, JsonNumber** added = nullptr);
  int32_t GetFieldNum() const;
  // Null if there is none.
  const JsonValue* GetField(int32_t index, const char** name) const;
  const JsonValue* GetField(const char* name) const;
  JsonValue* GetField(const char* name);

  // To walk an array or an object in one pass: null at the end. Only members have names.
  const JsonValue* first_child() const { return first_; }
  const JsonValue* next_sibling() const { return next_; }
  const char* name() const { return name_.c_str(); }

 private:
  friend class JsonDocBuilder;
  friend class JsonDocParser;

  // Most names and values are short, and then need no block of their own.
  class Text {
   public:
    bool Assign(const KroYnAllocator* allocator, std::string_view text);
    void Free(const KroYnAllocator* allocator);
    const char* c_str() const { return length_ < sizeof(short_) ? short_ : long_; }
    std::string_view view() const { return {c_str(), length_}; }

   private:
    union {
      char short_[24] = {};
      char* long_;
    };
    uint32_t length_ = 0;
  };

  JsonValue* As(ValueType type) { return m_type == type ? this : nullptr; }
  const JsonValue* As(ValueType type) const { return m_type == type ? this : nullptr; }
  int32_t SetAs(ValueType type, const JsonValue* other);
  int32_t SetDecimal(auto convert, auto number);
  int32_t SetFieldTo(const char* name, ValueType type, auto content, JsonValue** added);
  int32_t Store(ValueType type, auto make, auto place, JsonValue** stored);
  bool CopyFrom(const JsonValue* other);
  void TakeContent(JsonValue& other);
  JsonValue* Append(std::string_view name);
  JsonValue* Find(std::string_view name) const;
  JsonValue* FindOrAppend(std::string_view name);
  JsonValue* Child(int32_t index) const;
  int32_t ChildCount() const;

  const KroYnAllocator* const allocator_;
  // Its place.
  JsonValue* parent_ = nullptr;
  JsonValue* next_ = nullptr;
  Text name_;
  // Its content.
  ValueType m_type;  // assertions print the name
  bool flag_ = false;
  Text text_;
  JsonValue* first_ = nullptr;
  JsonValue* last_ = nullptr;
};

}  // namespace kro::yn
