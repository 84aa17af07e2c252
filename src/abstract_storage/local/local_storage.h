// The storages "/user" and "/hostfs". Paths are the device's own, and are not confined to the
// storage that they are given to.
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
  // Makes the folders on the way; a content's file is made when it is opened. kConflict for a path
  // that exists.
  int32_t CreateRecursive(std::string_view path, ItemType type,
                          std::shared_ptr<Item>& out) override;
  int32_t RemoveRecursive(std::string_view path) override;
  int32_t ChMod(std::string_view path, uint16_t mode);

  bool IsExist(std::string_view path) override;
  // kNoSuchItem for what is missing or of the other kind.
  int32_t GetItem(std::string_view path, std::shared_ptr<Item>& out) override;
  int32_t GetForder(std::string_view path, std::shared_ptr<Folder>& out) override;
  int32_t GetContent(std::string_view path, std::shared_ptr<Content>& out) override;

  // The record is described in local_record.h.
  int32_t Serialize(Content& target, Item& item) override;
  int32_t Deserialize(Content& source, std::shared_ptr<Item>& out) override;
};

}  // namespace AbstractStorage
