// The storage manager. It loads the services, finds the storage for a path (item.h shows the next
// steps), owns the memory of all items, and tells listeners what has changed. In this process it is
// only started: nobody asks it for a storage.
//
// Any thread may call it. If Initialize or Load returns kConflict, somebody else has already called
// it, and that caller is responsible for Terminate or Unload.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "abstract_storage/listeners.h"
#include "abstract_storage/service.h"
#include "base/mutex.h"

namespace AbstractStorage {

class StorageManager {
 public:
  // Makes a service, or returns null for an unknown type.
  using ServiceFactory = std::unique_ptr<Service> (*)(ServiceType type);

  // Returns the manager. The first call makes it, and from then on all memory comes from
  // `allocator`, which gets `user` with each call. Returns null if there is no memory for the
  // manager.
  static StorageManager* GetInstance(MemAllocator& allocator, void* user);
  // Returns the manager. If this call has to make it, it logs a warning, and all memory comes from
  // the C library.
  static StorageManager* GetInstance();
  // Ends the manager. Nobody may be using it, and none of its items and texts may be left.
  static void ReleaseInstance();

  // Sets the function that makes services. This library can't name the services itself, because
  // they include its headers.
  void SetServiceFactory(ServiceFactory factory);

  // Starts the manager and the metadata reader/writer, and returns the latter's result. Returns
  // kConflict if the manager is started already.
  int32_t Initialize();
  // Unloads all services, forgets all listeners, and ends the metadata reader/writer, whose result
  // it returns. Returns kConflict if the manager is not started.
  int32_t Terminate();

  // Starts a service and adds its storages. Returns kConflict if the service is loaded already, and
  // kFailed for an unknown type.
  int32_t Load(ServiceType type);
  // Removes a service and its storages. Returns kNotFound if it is not loaded.
  int32_t Unload(ServiceType type);
  // Asks a service again which storages it has. Returns kNotFound if it is not loaded.
  int32_t Update(ServiceType type);
  // Returns a service, or null if it is not loaded. The pointer is valid until the service is
  // unloaded.
  Service* get_service_instance(ServiceType type);

  // Finds the storage for a path: the first one whose name occurs anywhere in the path. Returns
  // kNotFound, and no storage, if there is none.
  int32_t GetStorage(std::string_view path, std::shared_ptr<Storage>& out);
  // Returns the name of the storage that GetStorage would find, or an empty text.
  String get_storage_name(std::string_view path);
  int32_t GetStorageNameList(std::vector<String>& out);

  // Adds a storage of a loaded service. A service can call this when it gets a new storage, but
  // none here ever does.
  void NotifyStorageAttached(std::string_view name, ServiceType type);
  // Removes a storage. A service can call this when it loses a storage, but none here ever does.
  void NotifyStorageDetached(std::string_view name);

  // Adds a listener for storages. Listeners are called in the order of their registration, and must
  // live until they are unregistered. Returns kConflict if the listener is registered already.
  int32_t RegisterListener(StorageEventListener* listener);
  // Adds a listener for items, by the same rules as one for storages.
  int32_t RegisterListener(ItemEventListener* listener);
  // Returns kNotFound if the listener is not registered.
  int32_t UnregisterListener(const StorageEventListener* listener);
  // Returns kNotFound if the listener is not registered.
  int32_t UnregisterListener(const ItemEventListener* listener);

  // Tells the listeners that an item was made. The items call this themselves.
  void NotifyCreate(std::string_view path, bool recursive);
  // Tells the listeners that a Content was closed after writing. The Content calls this itself.
  void NotifyWriteClose(std::string_view path);
  // Tells the listeners that an item was removed. The items call this themselves.
  void NotifyRemove(std::string_view path, bool recursive);
  // Tells the listeners that an item's metadata has changed. No item here calls this.
  void NotifySetMetadata(std::string_view path);

  void* Malloc(uint32_t size) { return allocator_.allocate(size, user_); }
  void Free(void* block) { allocator_.deallocate(block, user_); }

 private:
  struct StorageInfo {
    Service* service;
    String name;
  };

  StorageManager(MemAllocator& allocator, void* user) : allocator_(allocator), user_(user) {}
  ~StorageManager() = default;

  void Forget() REQUIRES(lock_);
  Service* FindService(ServiceType type) REQUIRES(lock_);
  const StorageInfo* FindStorage(std::string_view path) REQUIRES(lock_);
  void AttachAll(Service& service) REQUIRES(lock_);
  void Attach(Service& service, std::string_view name) REQUIRES(lock_);
  void DetachAll(const Service& service) REQUIRES(lock_);
  void Detach(size_t row) REQUIRES(lock_);
  int32_t Add(ServiceType type) REQUIRES(lock_);
  int32_t Remove(ServiceType type) REQUIRES(lock_);

  MemAllocator& allocator_;
  void* const user_;

  base::RecursiveMutex lock_;
  bool initialized_ GUARDED_BY(lock_) = false;
  ServiceFactory factory_ GUARDED_BY(lock_) = nullptr;
  std::vector<std::unique_ptr<Service>> services_ GUARDED_BY(lock_);
  std::vector<StorageInfo> storages_ GUARDED_BY(lock_);
  // The listeners, in the order in which they were registered.
  std::map<uint64_t, StorageEventListener*> storage_listeners_ GUARDED_BY(lock_);
  std::map<uint64_t, ItemEventListener*> item_listeners_ GUARDED_BY(lock_);
};

}  // namespace AbstractStorage
