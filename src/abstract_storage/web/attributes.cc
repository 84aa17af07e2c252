#include "abstract_storage/web/attributes.h"

namespace AbstractStorage {
namespace {

using kroMetadataReaderWriter::Value;

kro::Json::Value ToJson(const Value& value) {
  switch (value.type) {
    case Value::kInteger:
      return value.data.integer;
    case Value::kReal:
      return value.data.real;
    case Value::kText:
      return value.text();
    default:
      return "Invalid Type";
  }
}

const kro::Json::Value kMissing;

}  // namespace

int32_t Attributes::Take(const Metadata& record) {
  return OrNoMemory([&] {
    std::string_view key;
    Value value;
    for (int32_t index = 0; record.getField(index, key, value) == 0; ++index) {
      Set(key, ToJson(value));
    }
    return 0;
  });
}

void Attributes::Set(std::string_view key, kro::Json::Value value) {
  members_[kro::Json::String(key)] = std::move(value);
}

const kro::Json::Value& Attributes::Find(std::string_view key) const {
  const auto member = members_.find(key);
  return member != members_.end() ? member->second : kMissing;
}

}  // namespace AbstractStorage
