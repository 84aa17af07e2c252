// JSON documents as trees. One thread at a time uses a tree.
//
// A container owns what it holds, and copies what is put into it. All memory comes from the value's
// allocator. If that has no more, a call returns KRO_YN_EXT_ERROR_OUT_OF_MEMORY and changes
// nothing.
//
// Most operations are for values of one type, and end the process if the value has another type. If
// a value came from outside, check its type first: GetString, GetObject and so on return null if
// the value has another type.
#pragma once

#include <cstdint>
#include <string_view>

#include "yn/ynext/memory/object.h"
#include "yn/ynext/yn_error.h"

namespace kro::yn {

// There is only one class, because a value can change its type. The other names are aliases, which
// show the type that a value is expected to have.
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

  // Creates a value of that type: null, false, 0 or empty.
  JsonValue(const KroYnAllocator* allocator, ValueType type)
      : allocator_(allocator), m_type(type) {}
  ~JsonValue() override;
  JsonValue(const JsonValue&) = delete;
  JsonValue& operator=(const JsonValue&) = delete;

  ValueType GetType() const { return m_type; }
  JsonValue* GetParent() const { return parent_; }
  // Makes the value null.
  void Clear();
  // Returns a copy, which the caller deletes. Returns null if there is no memory for it.
  JsonValue* Clone(const KroYnAllocator* allocator) const;

  // Makes the value a copy of `other`, whatever the types of the two are. `other` may be a part of
  // the same tree. If it is null, the value becomes null.
  int32_t Set(const JsonValue* other);

  // ---- Copies of a value whose type is known
  //
  // `other` must have the type that is in the function's name. Null stands for that type's empty
  // value: false, 0, "", [] or {}.

  int32_t SetBool(const JsonBool* other) { return SetAs(TYPE_BOOL, other); }
  int32_t SetNumber(const JsonNumber* other) { return SetAs(TYPE_NUMBER, other); }
  int32_t SetString(const JsonString* other) { return SetAs(TYPE_STRING, other); }
  int32_t SetArray(const JsonArray* other) { return SetAs(TYPE_ARRAY, other); }
  int32_t SetObject(const JsonObject* other) { return SetAs(TYPE_OBJECT, other); }

  // ---- The value as one of its types
  //
  // Each function returns the value itself, or a null pointer if the value has another type.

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

  // ---- Booleans

  int32_t Set(bool flag);
  bool Get() const;

  // ---- Numbers
  //
  // A number is kept as text. A call that reads it converts the text as the functions of
  // util/number_text.h do, and fails if the number doesn't fit the type.

  int32_t Set(int32_t number) { return Set(int64_t{number}); }
  int32_t Set(uint32_t number) { return Set(uint64_t{number}); }
  int32_t Set(int64_t number);
  int32_t Set(uint64_t number);
  int32_t Get(int32_t* number) const;
  int32_t Get(uint32_t* number) const;
  int32_t Get(int64_t* number) const;
  int32_t Get(uint64_t* number) const;
  const char* GetNumStr() const;

  // Sets the text of a number or of a string. Null stands for an empty text.
  int32_t Set(const char* text);

  // ---- Strings

  const char* GetStr() const;
  // Copies the string. Returns KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL if it doesn't fit with its NUL.
  int32_t GetStr(char* buffer, uint32_t size) const;

  // ---- Arrays

  // Appends a copy of `item`. `added`, which may be null, gets the copy.
  int32_t AddItem(const JsonValue* item, JsonValue** added = nullptr);
  int32_t GetItemNum() const;
  // Returns KRO_YN_EXT_ERROR_OUT_OF_RANGE if there is no item with that index.
  int32_t GetItem(int32_t index, const JsonValue** item) const;
  int32_t GetItem(int32_t index, JsonValue** item);

  // ---- Objects
  //
  // Names are case-sensitive. A member that is set again keeps its position.

  // Sets a member to a copy of `value`. `added`, which may be null, gets the copy.
  int32_t SetField(const char* name, const JsonValue* value, JsonValue** added = nullptr);
  int32_t SetField(const char* name, const char* text, JsonString** added = nullptr);
  int32_t SetField(const char* name, bool flag, JsonBool** added = nullptr);
  int32_t SetField(const char* name, int32_t number, JsonNumber** added = nullptr);
  int32_t SetField(const char* name, uint32_t number, JsonNumber** added = nullptr);
  int32_t SetField(const char* name, int64_t number, JsonNumber** added = nullptr);
  int32_t SetField(const char* name, uint64_t number, JsonNumber** added = nullptr);
  int32_t GetFieldNum() const;
  // Returns the member at that position, counted from 0, or null if there is none. `name`, which
  // may be null, gets the member's name.
  const JsonValue* GetField(int32_t index, const char** name) const;
  // Returns the member of that name, or null if there is none.
  const JsonValue* GetField(const char* name) const;
  JsonValue* GetField(const char* name);

 private:
  friend class JsonDocBuilder;
  friend class JsonDocParser;

  // A text. If it is short, as most names and values are, it is stored in the object itself. A
  // longer one gets a block of memory.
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
  JsonValue* parent_ = nullptr;
  JsonValue* next_ = nullptr;
  Text name_;
  ValueType m_type;
  bool flag_ = false;
  Text text_;
  JsonValue* first_ = nullptr;
  JsonValue* last_ = nullptr;
};

}  // namespace kro::yn
