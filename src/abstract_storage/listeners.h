// Listeners for changes of storages and items. They are called on the thread that made the change,
// with the storage manager's lock held. They may call the manager, but must not add or remove
// storages.
#pragma once

#include <string_view>

namespace AbstractStorage {

class StorageEventListener {
 public:
  virtual void OnStorageAttached(std::string_view name) = 0;
  virtual void OnStorageDetached(std::string_view name) = 0;

 protected:
  ~StorageEventListener() = default;
};

class ItemEventListener {
 public:
  // `recursive` is true if missing parent folders may have been created too.
  virtual void OnCreate(std::string_view path, bool recursive) = 0;
  virtual void OnWriteClose(std::string_view path) = 0;
  // `recursive` is true if a folder was removed with everything in it.
  virtual void OnRemove(std::string_view path, bool recursive) = 0;
  virtual void OnSetMetadata(std::string_view path) = 0;

 protected:
  ~ItemEventListener() = default;
};

}  // namespace AbstractStorage
