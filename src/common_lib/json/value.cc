#include "common_lib/json/value.h"

#include <iterator>

#include "common_lib/json/json_error.h"

namespace kro::Json {

// What a value has only if it is a root.
struct Value::RootParam {
  NullAccessCallBack callback = nullptr;
  void* user_data = nullptr;
  Value null_value;  // what a lookup in this document returns if it finds nothing
};

namespace {

const Value s_nullvalue;
const String s_nullstring;
const Array s_nullarray;
const Object s_nullobject;
constexpr bool s_nullbool = false;
constexpr double s_nullreal = 0;
constexpr int64_t s_nullinteger = 0;
constexpr uint64_t s_nulluinteger = 0;

template <typename T>
Owned<T> NewCopy(const T& original) {
  Owned<T> copy = New<T>();
  *copy = original;
  return copy;
}

template <typename T>
T Copy(const T& payload) {
  return payload;
}
template <typename T>
Owned<T> Copy(const Owned<T>& payload) {
  return NewCopy(*payload);
}

template <typename T>
const T& ValueOr(const T* payload, const T& fallback) {
  return payload ? *payload : fallback;
}

}  // namespace

Value::Value() noexcept = default;
Value::~Value() = default;

Value::Value(ValueType type) : Value() { set(type); }
Value::Value(double number) : Value() { payload_ = number; }
Value::Value(const char* text) : Value(std::string_view(text)) {}
Value::Value(const String& text) : Value(std::string_view(text)) {}
Value::Value(std::string_view text) : Value(ValueType::kString) { referString()->assign(text); }
Value::Value(const Array& elements) : Value() { payload_ = NewCopy(elements); }
Value::Value(const Object& members) : Value() { payload_ = NewCopy(members); }

Value::Value(const Value& other) : Value() {
  std::visit([this](const auto& payload) { payload_ = Copy(payload); }, other.payload_);
}

Value::Value(Value&& other) noexcept : Value() { swap(other); }

Value& Value::operator=(Value other) noexcept {
  swap(other);
  return *this;
}

void Value::set(ValueType type) {
  if (type == getType()) return;
  switch (type) {
    case ValueType::kNull:
      payload_.emplace<std::monostate>();
      break;
    case ValueType::kBoolean:
      payload_ = false;
      break;
    case ValueType::kInteger:
      payload_ = int64_t{0};
      break;
    case ValueType::kUInteger:
      payload_ = uint64_t{0};
      break;
    case ValueType::kReal:
      payload_ = 0.0;
      break;
    case ValueType::kString:
      payload_ = New<String>();
      break;
    case ValueType::kArray:
      payload_ = New<Array>();
      break;
    case ValueType::kObject:
      payload_ = New<Object>();
      break;
  }
}

void Value::swap(Value& other) noexcept {
  payload_.swap(other.payload_);
  AdoptChildrenOf(other);
  other.AdoptChildrenOf(*this);
}

void Value::AdoptChildrenOf(const Value& former) {
  const auto adopt = [&](Value& child) {
    if (child.parent_ == &former) child.parent_ = this;
  };
  if (Array* elements = referArray()) {
    for (Value& element : *elements) adopt(element);
  } else if (Object* members = referObject()) {
    for (auto& [key, member] : *members) adopt(member);
  }
}

Value::operator bool() const {
  switch (getType()) {
    case ValueType::kNull:
      return false;
    case ValueType::kBoolean:
      return getBoolean();
    case ValueType::kInteger:
    case ValueType::kUInteger:
      return getUInteger() != 0;
    case ValueType::kReal:
      return getReal() != 0;
    case ValueType::kString:
      return !getString().empty();
    case ValueType::kArray:
    case ValueType::kObject:
      break;
  }
  return true;
}

uint32_t Value::count() const {
  return static_cast<uint32_t>(getType() == ValueType::kArray    ? getArray().size()
                               : getType() == ValueType::kObject ? getObject().size()
                                                                 : 0);
}

// A list of the roots whose callbacks have been called for one read.
struct Value::Asked {
  const Value* root;
  const Asked* before;
};

// The value that a callback supplies may itself be null, and belong to this or another document
// with a callback. In that case, that document's callback is called next. Each is called only once,
// so this can't go on forever.
Value& Value::Resolve(ValueType wanted, const Asked* asked) const {
  // The get functions don't change the value, but they read it with the refer functions, which
  // aren't const.
  Value& self = const_cast<Value&>(*this);
  if (getType() != ValueType::kNull) return self;

  const Value& root = getRoot();
  if (!root.root_ || !root.root_->callback) return self;
  for (const Asked* each = asked; each; each = each->before) {
    if (each->root == &root) return self;
  }
  const Asked now{&root, asked};
  return root.root_->callback(wanted, parent_, root.root_->user_data).Resolve(wanted, &now);
}

const String& Value::getString() const {
  return ValueOr(Resolve(ValueType::kString).referString(), s_nullstring);
}
const Array& Value::getArray() const {
  return ValueOr(Resolve(ValueType::kArray).referArray(), s_nullarray);
}
const Object& Value::getObject() const {
  return ValueOr(Resolve(ValueType::kObject).referObject(), s_nullobject);
}
const bool& Value::getBoolean() const {
  return ValueOr(Resolve(ValueType::kBoolean).referBoolean(), s_nullbool);
}
const double& Value::getReal() const {
  return ValueOr(Resolve(ValueType::kReal).referReal(), s_nullreal);
}
const int64_t& Value::getInteger() const {
  return ValueOr(Resolve(ValueType::kInteger).referInteger(), s_nullinteger);
}
const uint64_t& Value::getUInteger() const {
  return ValueOr(Resolve(ValueType::kUInteger).referUInteger(), s_nulluinteger);
}

String* Value::referString() {
  const auto* text = std::get_if<Owned<String>>(&payload_);
  return text ? text->get() : nullptr;
}
Array* Value::referArray() {
  const auto* elements = std::get_if<Owned<Array>>(&payload_);
  return elements ? elements->get() : nullptr;
}
Object* Value::referObject() {
  const auto* members = std::get_if<Owned<Object>>(&payload_);
  return members ? members->get() : nullptr;
}
bool* Value::referBoolean() { return std::get_if<bool>(&payload_); }
double* Value::referReal() { return std::get_if<double>(&payload_); }
int64_t* Value::referInteger() { return reinterpret_cast<int64_t*>(referUInteger()); }
uint64_t* Value::referUInteger() {
  if (int64_t* number = std::get_if<int64_t>(&payload_)) {
    return reinterpret_cast<uint64_t*>(number);
  }
  return std::get_if<uint64_t>(&payload_);
}

const Value& Value::getValue(uint32_t index) const {
  const Value* found = const_cast<Value*>(this)->referValue(index);
  return found ? *found : Missing();
}

const Value& Value::getValue(std::string_view key) const {
  const Value* found = const_cast<Value*>(this)->referValue(key);
  return found ? *found : Missing();
}

Value* Value::referValue(uint32_t index) {
  if (index >= count()) return nullptr;
  if (Array* elements = referArray()) return &*std::next(elements->begin(), index);
  return &std::next(referObject()->begin(), index)->second;
}

Value* Value::referValue(std::string_view key) {
  Object* members = referObject();
  if (!members) return nullptr;
  const auto found = members->find(key);
  return found == members->end() ? nullptr : &found->second;
}

const Value& Value::Missing() const {
  const Value& root = getRoot();
  return root.root_ ? root.root_->null_value : s_nullvalue;
}

const Value& Value::getRoot() const {
  const Value* value = this;
  while (value->parent_) value = value->parent_;
  return *value;
}

void Value::setParent(const Value* parent) {
  parent_ = parent;
  if (parent) {
    root_.reset();
  } else if (root_) {
    root_->callback = nullptr;
  } else {
    root_ = New<RootParam>();
    root_->null_value.parent_ = this;
  }
}

int32_t Value::setNullAccessCallBack(NullAccessCallBack callback, void* user_data) {
  if (!root_) return kNoRoot;
  root_->callback = callback;
  root_->user_data = user_data;
  return 0;
}

}  // namespace kro::Json
