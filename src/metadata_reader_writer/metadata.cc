#include "metadata_reader_writer/metadata.h"

#include <algorithm>
#include <cinttypes>
#include <cstring>

#include "base/bytes.h"
#include "metadata_reader_writer/log.h"
#include "platform/log.h"

namespace kroMetadataReaderWriter {

std::string_view Value::text() const {
  const char* const start = static_cast<const char*>(data.pointer);
  return start != nullptr ? std::string_view(start, strnlen(start, size)) : "";
}

Metadata::Metadata(Allocate allocate, Release release)
    : fields_(Fields::allocator_type({allocate, release})) {}

Metadata::Metadata(const Metadata& other, Allocate allocate, Release release)
    : Metadata(allocate, release) {
  *this = other;
}

Metadata& Metadata::operator=(const Metadata& other) {
  if (this == &other) return *this;
  clear();
  for (const Field& field : other.fields_) {
    if (const int32_t result = setField(field.key, field.value); result < 0) {
      MDRW_ERROR("Metadata::setField returned %#x.\n", result);
      break;
    }
  }
  return *this;
}

Metadata::Field Metadata::MakeField(std::string_view key, Value value) const {
  const bool has_contents = value.type == Value::kText || value.type == Value::kBinary;
  const size_t size = key.size() + 1 + (has_contents ? size_t{value.size} + 1 : 0);
  base::Allocator<char, Heap> allocator(fields_.get_allocator());
  char* const block = allocator.allocate(size);
  std::fill_n(block, size, 0);
  char* const contents = std::ranges::copy(key, block).out + 1;
  if (has_contents) {
    std::ranges::copy(value.type == Value::kText ? value.text() : base::AsText(value.bytes()),
                      contents);
    value.data.pointer = contents;
  }
  return {{block, allocator.heap.free}, {block, key.size()}, value};
}

int32_t Metadata::setField(std::string_view key, const Value& value) try {
  if (value.type < Value::kInteger || value.type > Value::kBinary) {
    return MDRW_FAIL(kInvalid, "m_type(%d) is unknown.\n", value.type);
  }
  fields_.push_back(MakeField(key, value));
  had_fields_ = true;
  return 0;
} catch (const std::bad_alloc&) {
  return MDRW_FAIL(kNoMemory, "memory allocation failed(KeyValue).\n");
}

Metadata::Fields::const_iterator Metadata::Find(std::string_view key) const {
  return std::ranges::find(fields_, key, &Field::key);
}

int32_t Metadata::getValue(std::string_view key, Value& out) const {
  if (!had_fields_) return MDRW_FAIL(kNotSetUp, "field has not been set yet.\n");
  const auto field = Find(key);
  if (field == fields_.end()) return kInvalid;
  out = field->value;
  return 0;
}

int32_t Metadata::deleteField(std::string_view key) {
  if (!had_fields_) return MDRW_FAIL(kNotSetUp, "no filed has been set yet.\n");
  const auto field = Find(key);
  if (field == fields_.end()) {
    const int length = static_cast<int>(key.size());
    MDRW_ERROR("field(key=%.*s) is not exists in the array.\n", length, key.data());
    return MDRW_FAIL(kInvalid, "KeyValueArray::release(%.*s) returned %#x.\n", length, key.data(),
                     kInvalid);
  }
  fields_.erase(field);
  return 0;
}

void Metadata::clear() {
  fields_ = Fields(fields_.get_allocator());
  had_fields_ = false;
}

int32_t Metadata::getField(int32_t index, std::string_view& key, Value& out) const {
  if (index < 0 || index >= getFieldCount()) return kNoFieldAtIndex;
  key = fields_[index].key;
  out = fields_[index].value;
  return 0;
}

int32_t Metadata::getField(int32_t index, std::string_view& key, Value& out, bool& last) const {
  if (!had_fields_) {
    MDRW_LOG("MSG", "Metadata contains no field.\n");
    return kNotSetUp;
  }
  const bool found = getField(index, key, out) == 0;
  last = !found || index == getFieldCount() - 1;
  if (!found && index == 0) MDRW_ERROR("no field has been registered.");
  return found ? 0 : kInvalid;
}

int32_t Metadata::iterateAllField(const Visitor& callback) const {
  if (!callback) return MDRW_FAIL(kInvalid, "callback is NULL.\n");
  if (!had_fields_) return MDRW_FAIL(kNotSetUp, "no value has been set yet.\n");
  std::string_view key;
  Value value;
  bool last = false;
  for (int32_t index = 0; !last && getField(index, key, value, last) == 0; ++index) {
    if (const int32_t result = callback(key, value, last); result != 0) {
      MDRW_LOG("MSG", "callback returned %#x and %s terminates loop.\n", result, __func__);
      break;
    }
  }
  return 0;
}

int32_t Metadata::_selectSubset(const Metadata& filter) {
  if (!filter.had_fields_) return 0;
  if (!had_fields_) return MDRW_FAIL(kNotSetUp, "field has not been set yet.\n");
  std::erase_if(fields_,
                [&](const Field& field) { return filter.Find(field.key) == filter.fields_.end(); });
  return 0;
}

void Metadata::dumpValue() const {
  for (const Field& field : fields_) {
    const char* const key = field.key.data();
    const auto& data = field.value.data;
    switch (field.value.type) {
      case Value::kInteger:
        platform::Log("key=%s, value=%" PRId64 " \n", key, data.integer);
        break;
      case Value::kReal:
        platform::Log("key=%s, value=%g \n", key, data.real);
        break;
      default:
        platform::Log("key=%s, value=%s \n", key,
                      field.value.type == Value::kText ? field.value.text().data() : "blob");
    }
  }
}

}  // namespace kroMetadataReaderWriter
