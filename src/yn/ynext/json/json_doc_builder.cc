#include "yn/ynext/json/json_doc_builder.h"

#include <cstring>

#include "yn/ynext/json/json_escape.h"
#include "yn/ynext/panic.h"
#include "yn/ynext/util/text_output.h"

namespace kro::yn {
namespace {

void WriteString(base::ByteWriter& out, std::string_view text) {
  out.Text("\"");
  WriteJsonEscaped(out, text);
  out.Text("\"");
}

int32_t Fill(char* buffer, uint32_t size, uint32_t* length, auto write) {
  if (buffer != nullptr) memset(buffer, 0, size);
  return WriteTerminated(buffer, size, length, KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL, write);
}

}  // namespace

void JsonDocBuilder::Write(base::ByteWriter& out, const JsonValue& value) {
  switch (value.GetType()) {
    case JsonValue::TYPE_NULL:
      return out.Text("null");
    case JsonValue::TYPE_BOOL:
      return out.Text(value.Get() ? "true" : "false");
    case JsonValue::TYPE_NUMBER:
      return out.Text(value.GetNumStr());
    case JsonValue::TYPE_STRING:
      return WriteString(out, value.text_.view());
    case JsonValue::TYPE_ARRAY:
    case JsonValue::TYPE_OBJECT:
      return WriteContainer(out, value);
  }
}

void JsonDocBuilder::WriteContainer(base::ByteWriter& out, const JsonValue& container) {
  const bool is_object = container.GetType() == JsonValue::TYPE_OBJECT;
  out.Text(is_object ? "{" : "[");
  for (const JsonValue* child = container.first_; child != nullptr; child = child->next_) {
    if (child != container.first_) out.Text(",");
    if (is_object) {
      WriteString(out, child->name_.view());
      out.Text(":");
    }
    Write(out, *child);
  }
  out.Text(is_object ? "}" : "]");
}

int32_t JsonDocBuilder::Build(char* buffer, uint32_t size, uint32_t* length) const {
  if (root_ == nullptr) return KRO_YN_EXT_ERROR_INVALID_ARGUMENT;
  return Fill(buffer, size, length, [&](base::ByteWriter& out) { Write(out, *root_); });
}

uint32_t JsonDocBuilder::BuildBufSize() const {
  uint32_t size = 0;
  const int32_t ret = Build(nullptr, 0, &size);
  KRO_YN_ASSERT(ret == 0);
  return size;
}

int32_t JsonDocBuilder::EscapeJsonString(const char* text, char* buffer, uint32_t size,
                                         uint32_t* length) {
  if (text == nullptr) return KRO_YN_EXT_ERROR_INVALID_ARGUMENT;
  return Fill(buffer, size, length, [&](base::ByteWriter& out) { WriteJsonEscaped(out, text); });
}

uint32_t JsonDocBuilder::EscapeJsonStringBufSize(const char* text) {
  uint32_t size = 0;
  const int32_t ret = EscapeJsonString(text, nullptr, 0, &size);
  KRO_YN_ASSERT(ret == 0);
  return size;
}

}  // namespace kro::yn
