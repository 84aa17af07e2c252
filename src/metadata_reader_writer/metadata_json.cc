// A record as JSON:
//
//   {"parserId": N, "mimeType": N, "mimeTypeFormatVersion": N, "promoterFormatVersion": N,
//    "field_list": [{"key": "title", "type": 2, "size": 2, "data": "hi"}, ...]}
//
// The four numbers at the beginning are unsigned. The "data" of a block of bytes is base64, and its
// "size" is the length of that text plus one.

#include <string>
#include <utility>

#include "base/base64.h"
#include "common_lib/json/no_memory.h"
#include "metadata_reader_writer/metadata.h"

namespace kroMetadataReaderWriter {
namespace {

namespace Json = kro::Json;

constexpr std::pair<const char*, uint32_t Metadata::*> kNumbers[] = {
    {"parserId", &Metadata::parserId},
    {"mimeType", &Metadata::mimeType},
    {"mimeTypeFormatVersion", &Metadata::mimeTypeFormatVersion},
    {"promoterFormatVersion", &Metadata::promoterFormatVersion},
};

Json::Object FieldToJson(std::string_view key, const Value& value) {
  Json::Object field = {{"key", key}, {"type", value.type}, {"size", value.size}};
  if (value.type == Value::kInteger) {
    field["data"] = value.data.integer;
  } else if (value.type == Value::kReal) {
    field["data"] = value.data.real;
  } else if (value.type == Value::kText) {
    field["data"] = value.text();
    field["size"] = value.text().size();
  } else {
    Json::String text;
    base::WriteAll(text, [&](base::ByteWriter& out) { base::WriteBase64(out, value.bytes()); });
    field["data"] = text;
    field["size"] = text.size() + 1;
  }
  return field;
}

// Returns a real number. If it has no fraction, the JSON parser has read it as an integer.
double RealOf(const Json::Value& number) {
  switch (number.getType()) {
    case Json::ValueType::kInteger:
      return static_cast<double>(number.getInteger());
    case Json::ValueType::kUInteger:
      return static_cast<double>(number.getUInteger());
    default:
      return number.getReal();
  }
}

void AddField(const Json::Value& field, Metadata& record) {
  const Json::String& key = field["key"].getString();
  const Json::Value& data = field["data"];
  const std::string_view text =
      std::string_view(data.getString()).substr(0, field["size"].getUInteger());
  std::vector<uint8_t> bytes;
  switch (field["type"].getInteger()) {
    case Value::kInteger:
      record.setField(key, Value::Integer(data.getInteger()));
      break;
    case Value::kReal:
      record.setField(key, Value::Real(RealOf(data)));
      break;
    case Value::kText:
      record.setField(key, Value::Text(text));
      break;
    case Value::kBinary:
      base::WriteAll(bytes, [&](base::ByteWriter& out) { base::WriteBase64Decoded(out, text); });
      record.setField(key, Value::Binary(bytes));
      break;
  }
}

}  // namespace

int32_t Metadata::Serialize(const Metadata& record, Json::Value& out) {
  return Json::OrNoMemory(kNoMemory, [&] {
    Json::Value document(Json::ValueType::kObject);
    Json::Object& members = *document.referObject();
    for (const auto& [name, number] : kNumbers) members[name] = record.*number;
    Json::Array& list = *(members["field_list"] = Json::ValueType::kArray).referArray();
    for (const Field& field : record.fields_)
      list.emplace_back(FieldToJson(field.key, field.value));
    out = std::move(document);
    return 0;
  });
}

int32_t Metadata::Deserialize(const Json::Value& in, Metadata& record) {
  return Json::OrNoMemory(kNoMemory, [&] {
    for (const auto& [name, number] : kNumbers) {
      record.*number = static_cast<uint32_t>(in[name].getUInteger());
    }
    for (const Json::Value& field : in["field_list"].getArray()) AddField(field, record);
    return 0;
  });
}

}  // namespace kroMetadataReaderWriter
