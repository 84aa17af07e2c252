// A storage is the top of a tree of items (item.h). Its path is its name, and the paths of all
// items in it begin with that name.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/folder.h"

namespace AbstractStorage {

class Storage : public Item {
 public:
  virtual int32_t GetRootFolder(std::shared_ptr<Folder>&) { return kNotImplemented; }
  virtual int32_t GetStorageSize(int32_t&, int32_t&, int32_t&) { return kNotImplemented; }
  virtual int32_t CreateRecursive(std::string_view /*path*/, ItemType, std::shared_ptr<Item>&) {
    return kNotImplemented;
  }
  virtual int32_t RemoveRecursive(std::string_view /*path*/) { return kNotImplemented; }

  virtual bool IsExist(std::string_view /*path*/) { return false; }
  virtual int32_t GetItem(std::string_view path, std::shared_ptr<Item>& out) = 0;
  // Finds a folder. ("Forder" is how the system spells this name.)
  virtual int32_t GetForder(std::string_view path, std::shared_ptr<Folder>& out) = 0;
  virtual int32_t GetContent(std::string_view /*path*/, std::shared_ptr<Content>&) {
    return kNotImplemented;
  }

  // Writes a record of an item of this storage into `target`, which may belong to any service.
  virtual int32_t Serialize(Content& /*target*/, Item&) { return kNotImplemented; }
  // Makes the item again from such a record.
  virtual int32_t Deserialize(Content& /*source*/, std::shared_ptr<Item>&) {
    return kNotImplemented;
  }

 protected:
  Storage(ServiceType service, std::string_view name)
      : Item(service, ItemType::kStorage, String(name)) {}
};

}  // namespace AbstractStorage
