// A directory, an album or an account (item.h). Its path ends with "/", unless it is empty.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/content.h"

namespace AbstractStorage {

class Folder : public Item {
 public:
  // A listing: NextItem gives the items of that type in turn, and a failure after the last.
  virtual int32_t Open(ItemType /*filter*/) { return kNotImplemented; }
  virtual int32_t Close() { return kNotImplemented; }
  virtual int32_t NextItem(std::shared_ptr<Item>&) { return kNotImplemented; }

  virtual int32_t Remove(bool /*recursive*/) { return kNotImplemented; }
  virtual int32_t NewFolder(std::string_view /*name*/, std::shared_ptr<Folder>&) {
    return kNotImplemented;
  }
  virtual int32_t RemoveFolder(std::string_view /*name*/, bool /*recursive*/) {
    return kNotImplemented;
  }
  // Nothing is stored before the content is opened.
  virtual int32_t NewContent(std::string_view name, std::shared_ptr<Content>& out) = 0;
  virtual int32_t RemoveContent(std::string_view /*name*/) { return kNotImplemented; }

 protected:
  Folder(ServiceType service, std::string_view path)
      : Item(service, ItemType::kFolder,
             Join(path, path.empty() || path.ends_with('/') ? "" : "/")) {}
};

}  // namespace AbstractStorage
