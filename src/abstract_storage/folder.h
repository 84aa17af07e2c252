// A folder is a directory, an album or an account (item.h). Its path ends with "/", unless it is
// empty.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/content.h"

namespace AbstractStorage {

class Folder : public Item {
 public:
  // Begins to list the items of a type.
  virtual int32_t Open(ItemType /*filter*/) { return kNotImplemented; }
  virtual int32_t Close() { return kNotImplemented; }
  // Stores the next item of the list in the argument. Fails after the last one.
  virtual int32_t NextItem(std::shared_ptr<Item>&) { return kNotImplemented; }

  virtual int32_t Remove(bool /*recursive*/) { return kNotImplemented; }
  virtual int32_t NewFolder(std::string_view /*name*/, std::shared_ptr<Folder>&) {
    return kNotImplemented;
  }
  virtual int32_t RemoveFolder(std::string_view /*name*/, bool /*recursive*/) {
    return kNotImplemented;
  }
  // Makes a Content object. Nothing is stored until it is opened.
  virtual int32_t NewContent(std::string_view name, std::shared_ptr<Content>& out) = 0;
  virtual int32_t RemoveContent(std::string_view /*name*/) { return kNotImplemented; }

 protected:
  Folder(ServiceType service, std::string_view path)
      : Item(service, ItemType::kFolder,
             Join(path, path.empty() || path.ends_with('/') ? "" : "/")) {}
};

}  // namespace AbstractStorage
