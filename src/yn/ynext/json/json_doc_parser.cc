#include "yn/ynext/json/json_doc_parser.h"

#include <utility>

namespace kro::yn {

int32_t JsonDocParser::ParseAfresh(auto... input) {
  root_.reset();
  container_ = nullptr;
  name_ = nullptr;
  seen_.reset();
  JsonParser parser;
  parser.Init(def_, this);
  return parser.Parse(input...);
}

int32_t JsonDocParser::Parse(const char* text, uint32_t length) {
  return ParseAfresh(text, length);
}

int32_t JsonDocParser::Parse(Handle* handle, StreamReader* reader) {
  return ParseAfresh(handle, reader);
}

int32_t JsonDocParser::GetResult(JsonValue** root) {
  if (root_ == nullptr) return KRO_YN_EXT_ERROR_JSON_STRUCTURE;
  *root = root_.release();
  return 0;
}

int32_t JsonDocParser::onObjectName(uint32_t, uint32_t, const char* name) {
  name_ = name;
  return 0;
}

int32_t JsonDocParser::onObjectValue(uint32_t, uint32_t, const char*, ValueType type,
                                     const char* text) {
  return AddScalar(type, text);
}

int32_t JsonDocParser::onArrayValue(uint32_t, uint32_t, int32_t, ValueType type, const char* text) {
  return AddScalar(type, text);
}

int32_t JsonDocParser::Open(JsonValue::ValueType type) {
  if (root_ != nullptr) return Add(type, &container_);
  root_.reset(new (*allocator_) JsonValue(allocator_, type));
  container_ = root_.get();
  return root_ != nullptr ? 0 : KRO_YN_EXT_ERROR_OUT_OF_MEMORY;
}

int32_t JsonDocParser::Close() {
  if (container_ != nullptr) container_ = container_->GetParent();
  return 0;
}

int32_t JsonDocParser::AddScalar(ValueType type, const char* text) {
  // The type of the tree's value for each JsonValueType.
  static constexpr JsonValue::ValueType kTypes[] = {JsonValue::TYPE_NULL, JsonValue::TYPE_BOOL,
                                                    JsonValue::TYPE_BOOL, JsonValue::TYPE_NUMBER,
                                                    JsonValue::TYPE_STRING};
  JsonValue* value;
  const int32_t result = Add(kTypes[type], &value);
  if (result < 0 || type == kJsonNull) return result;
  return kTypes[type] == JsonValue::TYPE_BOOL ? value->Set(type == kJsonTrue) : value->Set(text);
}

// Adds an empty value to the open object or array.
int32_t JsonDocParser::Add(JsonValue::ValueType type, JsonValue** added) {
  const char* name = std::exchange(name_, nullptr);
  if (container_ == nullptr) return KRO_YN_EXT_ERROR_JSON_STRUCTURE;
  const bool is_member = container_->GetType() == JsonValue::TYPE_OBJECT;
  if (is_member && name == nullptr) return KRO_YN_EXT_ERROR_JSON_STRUCTURE;
  JsonValue* value = is_member ? Member(name) : container_->Append({});
  if (value == nullptr) return KRO_YN_EXT_ERROR_OUT_OF_MEMORY;
  value->Clear();
  value->m_type = type;
  *added = value;
  return 0;
}

// Returns the open object's member of that name, and adds it if there is none. Nearly every name is
// new. If its bit in `seen_` is clear, the name is certainly new, and doesn't have to be compared
// with the others.
JsonValue* JsonDocParser::Member(const char* name) {
  size_t hash = reinterpret_cast<uintptr_t>(container_) / 16;
  for (const char* c = name; *c != '\0'; ++c) hash = 31 * hash + *c;
  auto seen = seen_[hash % seen_.size()];
  if (seen) return container_->FindOrAppend(name);
  seen = true;
  return container_->Append(name);
}

}  // namespace kro::yn
