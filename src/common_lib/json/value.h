// A JSON document as a tree of values.
//
// Reading never fails: a lookup that misses gives a null value, and a typed read of a value of
// another kind gives a default. So document["a"]["b"].getString() needs no check on the way.
//
// A value is copied deeply. The parser and `serialize` tell each value which one holds it, so that
// a lookup that misses finds the root of its document; copies and values that the program adds do
// not know theirs until then.
//
// Values have no lock. Threads may work on different trees at the same time.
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
// In the order of the keys' bytes.
using Object = std::map<String, Value, std::less<>, StlAlloc<std::pair<const String, Value>>>;

class Value {
 public:
  // Supplies what a typed read of a null value gives. `parent` is the value that the lookup missed
  // in, or that holds the null.
  using NullAccessCallBack = const Value& (*)(ValueType wanted, const Value* parent,
                                              void* user_data);
  // Sees the text written so far and may take it out. A negative result stops the output.
  using Receiver = int32_t (*)(String& out, void* user_data);

  Value() noexcept;
  // Null, false, zero or empty.
  Value(ValueType type);
  // bool gives a boolean; other whole numbers an integer or an unsigned integer, as they have a
  // sign or not.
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
  // An enumerator gives an integer.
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

  // Changes what this value holds, not its place in a tree. `v = v["a"]` is fine.
  Value& operator=(Value other) noexcept;
  // For everything that a value can be made from.
  void set(Value other) noexcept { swap(other); }
  // Keeps what the value holds when it already has this type.
  void set(ValueType type);
  void clear() { set(ValueType::kNull); }
  // Exchanges what the two hold, not their places. Neither may lie inside the other.
  void swap(Value& other) noexcept;

  ValueType getType() const { return static_cast<ValueType>(payload_.index()); }
  // False for null, false, zero and the empty string. Arrays and objects are true even when empty.
  explicit operator bool() const;
  // The elements or members; 0 for what has none.
  uint32_t count() const;

  // What the value holds, or an empty or zero default when it is of another type. The two whole
  // kinds can be read as each other: the same 64 bits.
  const String& getString() const;
  const Array& getArray() const;
  const Object& getObject() const;
  const bool& getBoolean() const;
  const double& getReal() const;
  const int64_t& getInteger() const;
  const uint64_t& getUInteger() const;

  // The same to write to; null when the value is of another type. Elements and members know which
  // value holds them, so the Array or Object as a whole must not be moved or swapped out of it:
  // copy it, or move the Value.
  String* referString();
  Array* referArray();
  Object* referObject();
  bool* referBoolean();
  double* referReal();
  int64_t* referInteger();
  uint64_t* referUInteger();

  // The element at a position, or the member at a position in key order.
  const Value& getValue(uint32_t index) const;
  const Value& operator[](uint32_t index) const { return getValue(index); }
  Value* referValue(uint32_t index);
  const Value& getValue(std::string_view key) const;
  const Value& operator[](std::string_view key) const { return getValue(key); }
  Value* referValue(std::string_view key);

  // The outermost value that holds this one, or this value.
  const Value& getRoot() const;
  // Puts the value below `parent`, or with null makes it a root, which can have a callback.
  void setParent(const Value* parent);
  // For a root that was parsed or serialised, or given the parent null; else kNoRoot. Parsing and
  // serialising the root again remove the callback.
  int32_t setNullAccessCallBack(NullAccessCallBack callback, void* user_data);

  // Appends the value as plain text: strings without quotes, "array" and "object" for those.
  void toString(String& out) const;
  // Appends the value as JSON text without spaces, and makes it a root. The receiver is called
  // after every opening bracket and every complete value; the result is its last one.
  int32_t serialize(String& out);
  int32_t serialize(String& out, Receiver receiver, void* user_data);

 private:
  struct RootParam;
  struct Asked;

  // In the order of ValueType.
  using Payload = std::variant<std::monostate, bool, int64_t, uint64_t, double, Owned<String>,
                               Owned<Array>, Owned<Object>>;

  void AdoptChildrenOf(const Value& former);
  Value& Resolve(ValueType wanted, const Asked* asked = nullptr) const;
  const Value& Missing() const;

  const Value* parent_ = nullptr;
  Owned<RootParam> root_;
  Payload payload_;
};

// They fill a heap of a fixed size, so each byte counts.
static_assert(sizeof(Value) <= 32);

}  // namespace kro::Json
