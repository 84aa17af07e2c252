#include "abstract_storage/item.h"

#include "abstract_storage/storage_manager.h"

namespace AbstractStorage {
namespace {

using kroMetadataReaderWriter::Value;

struct Capabilities {
  uint64_t storage;
  uint64_t folder;
  uint64_t content;
};

constexpr Capabilities CapabilitiesOf(ServiceType service) {
  switch (service) {
    case ServiceType::kLocal:
      return {0x00FC00000000001A, 0x3FC000007E, 0x37C5A};
    case ServiceType::kFacebook:
      return {0x03C4000000000008, 0x3FC000007E, 0x37C5A};
    default:
      return {0x0180000000000000, 0x1000000000, 0x6C0A};
  }
}

std::string_view AfterLastSlash(std::string_view path) { return path.substr(path.rfind('/') + 1); }

std::string_view FolderName(std::string_view path) {
  if (path.empty()) return path;
  const size_t slash = path.substr(0, path.size() - 1).rfind('/');
  return path.substr(slash == 0 || slash == path.npos ? path.size() - 1 : slash + 1);
}

void Replace(Metadata& record, std::string_view key, const Value& value) {
  record.deleteField(key);
  if (record.setField(key, value) < 0) throw std::bad_alloc();
}

}  // namespace

uint64_t Item::GetCapability() const {
  const Capabilities all = CapabilitiesOf(service_);
  if (type_ == ItemType::kStorage) return all.storage;
  return type_ == ItemType::kFolder ? all.folder : all.content;
}

String Item::GetStorageName() const {
  return StorageManager::GetInstance()->get_storage_name(path_);
}

std::string_view Item::GetName() const {
  if (type_ == ItemType::kStorage) return path_;
  return type_ == ItemType::kFolder ? FolderName(path_) : AfterLastSlash(path_);
}

std::string_view Item::GetName(std::string_view path) {
  if (path.ends_with('/')) path.remove_suffix(1);
  return AfterLastSlash(path);
}

void Item::set_meta(Metadata& record, std::string_view key, std::string_view text) {
  Replace(record, key, Value::Text(text));
}

void Item::set_meta(Metadata& record, std::string_view key, uint64_t number) {
  Replace(record, key, Value::Integer(static_cast<int64_t>(number)));
}

}  // namespace AbstractStorage
