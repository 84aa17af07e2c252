/*
 * Keeps a JSON document as a tree of nodes that own their children in a singly linked list. Copies
 * into the tree go through Store: it builds the content in a separate value, finds or appends the
 * node that is to have it, and swaps the content in with TakeContent. A node's name, parent and
 * place in the list aren't part of its content, so they outlast such a change.
 */
#include "yn/ynext/json/json_value.h"

#include <cstring>
#include <memory>
#include <utility>

#include "yn/ynext/panic.h"
#include "yn/ynext/util/number_text.h"

namespace kro::yn {

// `text` may be a part of the old text, which is therefore freed last.
bool JsonValue::Text::Assign(const KroYnAllocator* allocator, std::string_view text) {
  // This plain copy keeps the old pointer while the union is overwritten. Up to 23 bytes fit into
  // short_ with their NUL, and 24 bytes get a block of 25. If that allocation fails, nothing has
  // been written yet, and the old text stays.
  Text old = *this;
  char* copy = short_;
  if (text.size() >= sizeof(short_)) {
    copy = static_cast<char*>(allocator->Allocate(text.size() + 1));
    if (copy == nullptr) return false;
    long_ = copy;
  }
  // A short `text` can lie in short_ itself and overlap the target, which memcpy doesn't allow.
  if (!text.empty()) memmove(copy, text.data(), text.size());
  copy[text.size()] = '\0';
  length_ = text.size();
  old.Free(allocator);
  return true;
}

void JsonValue::Text::Free(const KroYnAllocator* allocator) {
  // The length alone tells which member of the union is in use.
  if (length_ >= sizeof(short_)) allocator->Free(long_);
  *this = {};
}

JsonValue::~JsonValue() {
  Clear();
  // Clear keeps the name, since a cleared value stays in its tree under that name.
  name_.Free(allocator_);
}

void JsonValue::Clear() {
  while (first_ != nullptr) delete std::exchange(first_, first_->next_);
  last_ = nullptr;
  text_.Free(allocator_);
  flag_ = false;
  m_type = TYPE_NULL;
}

JsonValue* JsonValue::Clone(const KroYnAllocator* allocator) const {
  std::unique_ptr<JsonValue> clone(new (*allocator) JsonValue(allocator, TYPE_NULL));
  // If the copy fails halfway, unique_ptr deletes it with the children it has so far. The clone
  // has no name and no parent.
  return clone != nullptr && clone->CopyFrom(this) ? clone.release() : nullptr;
}

// Copies `other` into this value, which has to be empty and not a part of `other`. If `other` is
// null, the value stays empty.
bool JsonValue::CopyFrom(const JsonValue* other) {
  if (other == nullptr) return true;
  m_type = other->m_type;
  flag_ = other->flag_;
  for (const JsonValue* child = other->first_; child != nullptr; child = child->next_) {
    JsonValue* copy = Append(child->name_.view());
    // A failure leaves a partial copy behind, so callers fill a value outside the tree and drop
    // it.
    if (copy == nullptr || !copy->CopyFrom(child)) return false;
  }
  return text_.Assign(allocator_, other->text_.view());
}

// Takes the content of `other`, which becomes null. Both values have the same allocator.
void JsonValue::TakeContent(JsonValue& other) {
  // Clearing first means that the swaps leave `other` empty. `other` must not be below this value,
  // or it would be deleted here.
  Clear();
  std::swap(m_type, other.m_type);
  std::swap(flag_, other.flag_);
  std::swap(text_, other.text_);
  std::swap(first_, other.first_);
  std::swap(last_, other.last_);
  // The children still point to `other`, which in Store is a local variable that is about to go.
  for (JsonValue* child = first_; child != nullptr; child = child->next_) child->parent_ = this;
}

// Puts a value into a tree. If there is no memory, the tree doesn't change: `make(JsonValue&)`
// first fills a new value of that type, and only then does `place()` return the value in the tree
// that gets its content.
int32_t JsonValue::Store(ValueType type, auto make, auto place, JsonValue** stored) {
  JsonValue value(allocator_, type);
  // The copy is complete before the target is cleared or appended, so its source may be in the
  // same tree: a two-item array added to itself gets a third item, which holds copies of the first
  // two.
  JsonValue* target = make(value) ? place() : nullptr;
  if (target == nullptr) return KRO_YN_EXT_ERROR_OUT_OF_MEMORY;
  target->TakeContent(value);
  if (stored != nullptr) *stored = target;
  return 0;
}

int32_t JsonValue::Set(const JsonValue* other) {
  return SetAs(other != nullptr ? other->m_type : TYPE_NULL, other);
}

int32_t JsonValue::SetAs(ValueType type, const JsonValue* other) {
  KRO_YN_ASSERT(other == nullptr || other->m_type == type);
  return Store(
      type, [&](JsonValue& value) { return value.CopyFrom(other); }, [&] { return this; }, nullptr);
}

int32_t JsonValue::Set(bool flag) {
  KRO_YN_ASSERT(m_type == TYPE_BOOL);
  flag_ = flag;
  return 0;
}

bool JsonValue::Get() const {
  KRO_YN_ASSERT(m_type == TYPE_BOOL);
  return flag_;
}

int32_t JsonValue::SetDecimal(auto convert, auto number) {
  KRO_YN_ASSERT(m_type == TYPE_NUMBER);
  // The longest results, such as -9223372036854775808, have 20 characters, so they fit here with
  // their NUL, and also into Text without an allocation.
  char digits[24];
  convert(digits, sizeof(digits), number, 10, 0, nullptr);
  return Set(digits);
}

int32_t JsonValue::Set(int64_t number) { return SetDecimal(kroYnInt64ToStr, number); }
int32_t JsonValue::Set(uint64_t number) { return SetDecimal(kroYnUInt64ToStr, number); }

int32_t JsonValue::Get(int32_t* number) const {
  return kroYnStrToInt32(GetNumStr(), number, 10, nullptr);
}
int32_t JsonValue::Get(uint32_t* number) const {
  return kroYnStrToUInt32(GetNumStr(), number, 10, nullptr);
}
int32_t JsonValue::Get(int64_t* number) const {
  return kroYnStrToInt64(GetNumStr(), number, 10, nullptr);
}
int32_t JsonValue::Get(uint64_t* number) const {
  return kroYnStrToUInt64(GetNumStr(), number, 10, nullptr);
}

const char* JsonValue::GetNumStr() const {
  KRO_YN_ASSERT(m_type == TYPE_NUMBER);
  // A new number has an empty text, which reads as 0.
  return text_.view().empty() ? "0" : text_.c_str();
}

int32_t JsonValue::Set(const char* text) {
  KRO_YN_ASSERT(m_type == TYPE_NUMBER || m_type == TYPE_STRING);
  // Store isn't needed here, as Assign keeps the old text if it fails. Null is replaced because a
  // string_view can't be made from it.
  return text_.Assign(allocator_, text != nullptr ? text : "") ? 0 : KRO_YN_EXT_ERROR_OUT_OF_MEMORY;
}

const char* JsonValue::GetStr() const {
  KRO_YN_ASSERT(m_type == TYPE_STRING);
  return text_.c_str();
}

int32_t JsonValue::GetStr(char* buffer, uint32_t size) const {
  const char* text = GetStr();
  // The NUL needs a byte too: for "hello", a size of 5 is refused and 6 is enough.
  if (size <= text_.view().size()) return KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL;
  strcpy(buffer, text);
  return 0;
}

int32_t JsonValue::AddItem(const JsonValue* item, JsonValue** added) {
  KRO_YN_ASSERT(m_type == TYPE_ARRAY);
  return Store(
      TYPE_NULL, [&](JsonValue& value) { return value.CopyFrom(item); }, [&] { return Append({}); },
      added);
}

int32_t JsonValue::GetItemNum() const {
  KRO_YN_ASSERT(m_type == TYPE_ARRAY);
  return ChildCount();
}

int32_t JsonValue::GetItem(int32_t index, const JsonValue** item) const {
  KRO_YN_ASSERT(m_type == TYPE_ARRAY);
  *item = Child(index);
  return *item != nullptr ? 0 : KRO_YN_EXT_ERROR_OUT_OF_RANGE;
}

int32_t JsonValue::GetItem(int32_t index, JsonValue** item) {
  return GetItem(index, const_cast<const JsonValue**>(item));
}

// The new value needs its type first, since the Set functions for booleans, numbers and texts
// assert it. A member that exists keeps its node, so pointers to it stay valid, but those to its
// former children don't.
int32_t JsonValue::SetFieldTo(const char* name, ValueType type, auto content, JsonValue** added) {
  KRO_YN_ASSERT(m_type == TYPE_OBJECT);
  return Store(
      type, [&](JsonValue& value) { return value.Set(content) == 0; },
      [&] { return FindOrAppend(name); }, added);
}

int32_t JsonValue::SetField(const char* name, const JsonValue* value, JsonValue** added) {
  return SetFieldTo(name, TYPE_NULL, value, added);
}
int32_t JsonValue::SetField(const char* name, const char* text, JsonString** added) {
  return SetFieldTo(name, TYPE_STRING, text, added);
}
int32_t JsonValue::SetField(const char* name, bool flag, JsonBool** added) {
  return SetFieldTo(name, TYPE_BOOL, flag, added);
}
int32_t JsonValue::SetField(const char* name, int32_t number, JsonNumber** added) {
  return SetField(name, int64_t{number}, added);
}
int32_t JsonValue::SetField(const char* name, uint32_t number, JsonNumber** added) {
  return SetField(name, uint64_t{number}, added);
}
int32_t JsonValue::SetField(const char* name, int64_t number, JsonNumber** added) {
  return SetFieldTo(name, TYPE_NUMBER, number, added);
}
int32_t JsonValue::SetField(const char* name, uint64_t number, JsonNumber** added) {
  return SetFieldTo(name, TYPE_NUMBER, number, added);
}

int32_t JsonValue::GetFieldNum() const {
  KRO_YN_ASSERT(m_type == TYPE_OBJECT);
  return ChildCount();
}

const JsonValue* JsonValue::GetField(int32_t index, const char** name) const {
  KRO_YN_ASSERT(m_type == TYPE_OBJECT);
  const JsonValue* member = Child(index);
  // The name isn't copied: the pointer leads into the member and lasts no longer than it.
  if (member != nullptr && name != nullptr) *name = member->name_.c_str();
  return member;
}

const JsonValue* JsonValue::GetField(const char* name) const { return Find(name); }
JsonValue* JsonValue::GetField(const char* name) { return Find(name); }

// Appends a null value and returns it. Returns a null pointer if there is no memory.
JsonValue* JsonValue::Append(std::string_view name) {
  std::unique_ptr<JsonValue> child(new (*allocator_) JsonValue(allocator_, TYPE_NULL));
  // If this fails, the list is still untouched, and unique_ptr deletes the child.
  if (child == nullptr || !child->name_.Assign(allocator_, name)) return nullptr;
  child->parent_ = this;
  (last_ != nullptr ? last_->next_ : first_) = child.get();
  return last_ = child.release();
}

JsonValue* JsonValue::Find(std::string_view name) const {
  KRO_YN_ASSERT(m_type == TYPE_OBJECT);
  JsonValue* member = first_;
  while (member != nullptr && member->name_.view() != name) member = member->next_;
  return member;
}

JsonValue* JsonValue::FindOrAppend(std::string_view name) {
  // Append doesn't look for a name that is already there, so the search has to come first.
  JsonValue* member = Find(name);
  return member != nullptr ? member : Append(name);
}

JsonValue* JsonValue::Child(int32_t index) const {
  // A negative index finds nothing, and one past the end runs into the last child's null next_.
  // Each call walks from the start, so a loop over all indexes takes quadratic time.
  JsonValue* child = index >= 0 ? first_ : nullptr;
  for (; child != nullptr && index > 0; --index) child = child->next_;
  return child;
}

int32_t JsonValue::ChildCount() const {
  int32_t count = 0;
  for (const JsonValue* child = first_; child != nullptr; child = child->next_) ++count;
  return count;
}

}  // namespace kro::yn
