// The storages "/user" and "/hostfs". The paths are those of the device's files. A storage also
// accepts paths outside of it.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/storage.h"

namespace AbstractStorage {

class LocalStorage final : public Storage {
 public:
  explicit LocalStorage(std::string_view root) : Storage(ServiceType::kLocal, root) {}

  int32_t writeExternal(Content&) override { return kNotSupported; }
  int32_t readExternal(Content&) override { return kNotSupported; }
  int32_t GetStat(Stat&) const override { return kNotSupported; }
  int32_t GetStorageSize(int32_t&, int32_t&, int32_t&) override { return kNotSupported; }

  int32_t GetRootFolder(std::shared_ptr<Folder>& out) override;
  // Makes an item and the folders that are missing above it. A file is created only when its item
  // is opened. Returns kConflict if there is something at the path.
  int32_t CreateRecursive(std::string_view path, ItemType type,
                          std::shared_ptr<Item>& out) override;
  int32_t RemoveRecursive(std::string_view path) override;
  int32_t ChMod(std::string_view path, uint16_t mode);

  bool IsExist(std::string_view path) override;
  // Returns kNoSuchItem if there is nothing at the path.
  int32_t GetItem(std::string_view path, std::shared_ptr<Item>& out) override;
  // Returns kNoSuchItem if there is no directory at the path.
  int32_t GetForder(std::string_view path, std::shared_ptr<Folder>& out) override;
  // Returns kNoSuchItem if there is no file at the path.
  int32_t GetContent(std::string_view path, std::shared_ptr<Content>& out) override;

  // Writes the record that local_record.h describes.
  int32_t Serialize(Content& target, Item& item) override;
  int32_t Deserialize(Content& source, std::shared_ptr<Item>& out) override;
};

}  // namespace AbstractStorage
