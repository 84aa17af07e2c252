// Who wants to hear of storages and items. The calls come on the thread that has made the change,
// under the manager's lock; they may call the manager, but change none of its storages.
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
  virtual void OnCreate(std::string_view path, bool recursive) = 0;
  virtual void OnWriteClose(std::string_view path) = 0;
  virtual void OnRemove(std::string_view path, bool recursive) = 0;
  virtual void OnSetMetadata(std::string_view path) = 0;

 protected:
  ~ItemEventListener() = default;
};

}  // namespace AbstractStorage
