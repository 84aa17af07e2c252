// The one registry of the media storages: it loads services, finds the storage that serves a path
// (item.h goes on from there), owns the items' memory, and passes events on to listeners.
//
// Any thread may call. Whoever gets kConflict from Initialize or Load is not the first, and leaves
// Terminate or Unload to the one who was.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "abstract_storage/listeners.h"
#include "abstract_storage/service.h"
#include "base/mutex.h"

namespace AbstractStorage {

class StorageManager {
 public:
  // Null for a type that there is none of.
  using ServiceFactory = std::unique_ptr<Service> (*)(ServiceType type);

  // The first call makes the manager and decides on its memory: `allocator` with `user`, or, with a
  // warning, the C library's. Null only if `allocator` has no room for it.
  static StorageManager* GetInstance(MemAllocator& allocator, void* user);
  static StorageManager* GetInstance();
  // Nobody may be using it, and no item or text of it may be left.
  static void ReleaseInstance();

  // The services lie above this library, so the module's start brings them.
  void SetServiceFactory(ServiceFactory factory);

  // They start and end the metadata reader/writer, whose result they give, and forget all services
  // and listeners. kConflict when the manager is in that state already.
  int32_t Initialize();
  int32_t Terminate();

  // kConflict when it is loaded; kFailed for an unknown type.
  int32_t Load(ServiceType type);
  // These give kNotFound when it is not loaded. Update asks it anew for its storages.
  int32_t Unload(ServiceType type);
  int32_t Update(ServiceType type);
  // Null when it is not loaded; good until it is unloaded.
  Service* get_service_instance(ServiceType type);

  // A storage serves each path in which its name occurs, anywhere; the one announced first wins.
  // Without one: kNotFound and none, or an empty name.
  int32_t GetStorage(std::string_view path, std::shared_ptr<Storage>& out);
  String get_storage_name(std::string_view path);
  int32_t GetStorageNameList(std::vector<String>& out);

  // For a loaded service whose storages come and go.
  void NotifyStorageAttached(std::string_view name, ServiceType type);
  void NotifyStorageDetached(std::string_view name);

  // Listeners are not owned, and are called in the order of their registration. kConflict for one
  // that is there already, kNotFound for one that is not.
  int32_t RegisterListener(StorageEventListener* listener);
  int32_t RegisterListener(ItemEventListener* listener);
  int32_t UnregisterListener(const StorageEventListener* listener);
  int32_t UnregisterListener(const ItemEventListener* listener);

  // For items.
  void NotifyCreate(std::string_view path, bool recursive);
  void NotifyWriteClose(std::string_view path);
  void NotifyRemove(std::string_view path, bool recursive);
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
  std::vector<StorageEventListener*> storage_listeners_ GUARDED_BY(lock_);
  std::vector<ItemEventListener*> item_listeners_ GUARDED_BY(lock_);
};

}  // namespace AbstractStorage
