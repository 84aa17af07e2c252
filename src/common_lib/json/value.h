// A JSON document as a tree of values.
//
// Reading needs no checks. document["a"]["b"].getString() returns an empty string if there is no
// "a", if "a" has no "b", or if "b" isn't a string. In the same way, getInteger returns 0, and
// operator[] returns a null value.
//
// The outermost value of a document is its root. The parser and `serialize` tell each value which
// value contains it, so that it can find its root. A value that the program has added or copied
// can't find the root until the document is serialised.
//
// Copying a value copies everything below it. Values have no lock, so only one thread at a time may
// use a document.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

#include "common_lib/json/allocator.h"

namespace kro::Json {

enum class ValueType : int32_t {
  kNull,
  kBoolean,
  kInteger,
  kUInteger,
  kReal,
  kString,
  kArray,
  kObject,
};

class Value;
using String = std::basic_string<char, std::char_traits<char>, StlAlloc<char>>;
using Array = std::list<Value, StlAlloc<Value>>;
// The members of an object, sorted by their keys.
using Object = std::map<String, Value, std::less<>, StlAlloc<std::pair<const String, Value>>>;

class Value {
 public:
  // Supplies a value in place of a null. When getString() or another get function reads a null
  // value, it calls this function and returns what the supplied value holds. `wanted` is the type
  // that is asked for, and `parent` is the value that contains the null, or the one in which
  // nothing was found.
  using NullAccessCallBack = const Value& (*)(ValueType wanted, const Value* parent,
                                              void* user_data);
  // A function that `serialize` calls with the text that it has written so far. The function may
  // remove the text from `out`, for example after sending it. If it returns a negative code,
  // `serialize` stops.
  using Receiver = int32_t (*)(String& out, void* user_data);

  Value() noexcept;
  // Makes a value that is null, false, zero or empty.
  Value(ValueType type);
  // Makes a boolean from a bool, an integer from a signed number, and an unsigned integer from an
  // unsigned one.
  template <std::integral T>
  Value(T number) : Value() {
    if constexpr (std::same_as<T, bool>) {
      payload_.emplace<bool>(number);
    } else if constexpr (std::is_signed_v<T>) {
      payload_.emplace<int64_t>(number);
    } else {
      payload_.emplace<uint64_t>(number);
    }
  }
  // Makes an integer from an enumerator.
  template <typename T>
  requires std::is_enum_v<T> Value(T enumerator) : Value(static_cast<int64_t>(enumerator)) {}
  Value(double number);
  Value(const char* text);
  Value(std::string_view text);
  Value(const String& text);
  Value(const Array& elements);
  Value(const Object& members);
  Value(const Value& other);
  Value(Value&& other) noexcept;
  ~Value();

  // Changes what this value holds. The value stays at its place in the document. `other` may be a
  // part of this value: v = v["a"].
  Value& operator=(Value other) noexcept;
  // Does what operator= does.
  void set(Value other) noexcept { swap(other); }
  // Makes the value false, zero or empty, as `type` says. Does nothing if it has this type already.
  void set(ValueType type);
  // Makes the value null.
  void clear() { set(ValueType::kNull); }
  // Exchanges what two values hold. They stay at their places in their documents. Neither may be a
  // part of the other.
  void swap(Value& other) noexcept;

  ValueType getType() const { return static_cast<ValueType>(payload_.index()); }
  // Returns false for null, false, zero and the empty string. Returns true for every array and
  // every object, even for empty ones.
  explicit operator bool() const;
  // Returns how many elements or members the value has. Returns 0 if it is neither an array nor an
  // object.
  uint32_t count() const;

  // Returns the string, or an empty one if the value isn't a string.
  const String& getString() const;
  // Returns the elements, or an empty list if the value isn't an array.
  const Array& getArray() const;
  // Returns the members, or an empty map if the value isn't an object.
  const Object& getObject() const;
  // Returns the boolean, or false if the value isn't one.
  const bool& getBoolean() const;
  // Returns the number, or 0 if the value isn't a real number. Integers are not converted.
  const double& getReal() const;
  // Returns the number, or 0 if the value isn't an integer. An unsigned integer of 2^63 or more is
  // returned as a negative number.
  const int64_t& getInteger() const;
  // Returns the number, or 0 if the value isn't an integer. A negative integer is returned as a
  // number of 2^63 or more.
  const uint64_t& getUInteger() const;

  // Returns the string itself, which the caller may change, or null if the value isn't a string.
  String* referString();
  // Returns the elements themselves, which the caller may change, or null if the value isn't an
  // array. The list as a whole must stay where it is, because its elements know which value
  // contains them. Therefore, don't move or swap it: copy it, or move the Value.
  Array* referArray();
  // Returns the members themselves, which the caller may change, or null if the value isn't an
  // object. Like the list of referArray, the map as a whole must stay where it is.
  Object* referObject();
  // Returns the boolean itself, which the caller may change, or null if the value isn't one.
  bool* referBoolean();
  // Returns the number itself, which the caller may change, or null if the value isn't a real
  // number.
  double* referReal();
  // Returns the number itself, which the caller may change, or null if the value isn't an integer.
  int64_t* referInteger();
  // Returns the number itself, which the caller may change, or null if the value isn't an integer.
  uint64_t* referUInteger();

  // Returns an element of an array by its position, or a member of an object by its position among
  // the sorted keys. Returns a null value if there is none. Each call walks there from the first
  // element, so use getArray() to loop over a long array.
  const Value& getValue(uint32_t index) const;
  const Value& operator[](uint32_t index) const { return getValue(index); }
  // Returns the value that getValue finds, for a caller who changes it, or null if there is none.
  Value* referValue(uint32_t index);
  // Returns the member of an object with this key, or a null value if there is none.
  const Value& getValue(std::string_view key) const;
  const Value& operator[](std::string_view key) const { return getValue(key); }
  // Returns the member of an object with this key, for a caller who changes it. Returns null if
  // there is none.
  Value* referValue(std::string_view key);

  // Returns the root of the document, or this value if it doesn't know which value contains it.
  const Value& getRoot() const;
  // Tells the value that it is contained in `parent`. If `parent` is null, makes the value a root.
  void setParent(const Value* parent);
  // Sets the function that says what the get functions return for null values in this document.
  // Returns kNoRoot if this value isn't a root. It becomes one when it is parsed or serialised, or
  // by setParent(nullptr); each of these also removes the callback.
  int32_t setNullAccessCallBack(NullAccessCallBack callback, void* user_data);

  // Appends the value to `out` as text for people: a string without quotes, an array as "array" and
  // an object as "object".
  void toString(String& out) const;
  // Appends the value to `out` as JSON text without spaces, and makes it a root. Returns 0,
  // kOutOfMemory or kNotInitialized.
  int32_t serialize(String& out);
  // Appends the value to `out` as JSON text without spaces, and makes it a root. Calls `receiver`
  // after every opening bracket and every complete value. Returns the last result of `receiver`,
  // kOutOfMemory or kNotInitialized.
  int32_t serialize(String& out, Receiver receiver, void* user_data);

 private:
  struct RootParam;
  struct Asked;

  // What the value holds. The types are in the order of ValueType, so the index of the variant is
  // the type of the value.
  using Payload = std::variant<std::monostate, bool, int64_t, uint64_t, double, Owned<String>,
                               Owned<Array>, Owned<Object>>;

  // Tells the elements or members, which have come from `former`, that this value now contains
  // them.
  void AdoptChildrenOf(const Value& former);
  // Returns the value that a get function has to read: this one, or, if it is null, what the root's
  // callback supplies. `asked` are the roots whose callbacks have been called for this read
  // already.
  Value& Resolve(ValueType wanted, const Asked* asked = nullptr) const;
  // Returns the null value for a lookup that finds nothing.
  const Value& Missing() const;

  const Value* parent_ = nullptr;  // the value that contains this one, if it knows
  Owned<RootParam> root_;          // null if this value isn't a root
  Payload payload_;
};

// All values of the process share one heap of a fixed size, so each byte counts.
static_assert(sizeof(Value) <= 32);

}  // namespace kro::Json
