#include "abstract_storage/storage_manager.h"

#include <algorithm>

#include "base/listeners.h"
#include "metadata_reader_writer/reader_writer.h"

namespace AbstractStorage {
namespace {

int32_t Enter(auto& listeners, auto* listener) {
  if (listener == nullptr) return kBadArgument;
  const auto is_listener = [=](const auto& at) { return at.second == listener; };
  if (std::ranges::any_of(listeners, is_listener)) return kConflict;
  return OrNoMemory([&] {
    listeners.emplace(listeners.empty() ? 0 : listeners.rbegin()->first + 1, listener);
    return 0;
  });
}

int32_t TakeOut(auto& listeners, const auto* listener) {
  return std::erase_if(listeners, [=](const auto& at) { return at.second == listener; }) > 0
             ? 0
             : kNotFound;
}

}  // namespace

void StorageManager::SetServiceFactory(ServiceFactory factory) {
  const base::Lock hold(lock_);
  factory_ = factory;
}

int32_t StorageManager::Initialize() {
  const base::Lock hold(lock_);
  if (initialized_) return kConflict;
  Forget();
  initialized_ = true;
  return kroMetadataReaderWriter::initialize();
}

int32_t StorageManager::Terminate() {
  const base::Lock hold(lock_);
  if (!initialized_) return kConflict;
  while (!services_.empty()) {
    const auto first = std::ranges::min_element(services_, {}, &Service::GetServiceType);
    Remove((*first)->GetServiceType());
  }
  Forget();
  initialized_ = false;
  return kroMetadataReaderWriter::finalize();
}

void StorageManager::Forget() {
  storages_.clear();
  services_.clear();
  storage_listeners_.clear();
  item_listeners_.clear();
}

int32_t StorageManager::Load(ServiceType type) {
  const base::Lock hold(lock_);
  if (FindService(type) != nullptr) return kConflict;
  const int32_t result = Add(type);
  if (result < 0) Remove(type);
  return result;
}

int32_t StorageManager::Add(ServiceType type) try {
  std::unique_ptr<Service> service = factory_ != nullptr ? factory_(type) : nullptr;
  if (service == nullptr) return kFailed;
  if (const int32_t result = service->Start(); result < 0) return result;
  AttachAll(*services_.emplace_back(std::move(service)));
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t StorageManager::Unload(ServiceType type) {
  const base::Lock hold(lock_);
  return Remove(type);
}

int32_t StorageManager::Remove(ServiceType type) {
  const auto found = std::ranges::find(services_, type, &Service::GetServiceType);
  if (found == services_.end()) return kNotFound;
  const std::unique_ptr<Service> service = std::move(*found);
  services_.erase(found);
  service->Stop();
  DetachAll(*service);
  return 0;
}

int32_t StorageManager::Update(ServiceType type) try {
  const base::Lock hold(lock_);
  Service* const service = FindService(type);
  if (service == nullptr) return kNotFound;
  DetachAll(*service);
  AttachAll(*service);
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

Service* StorageManager::get_service_instance(ServiceType type) {
  const base::Lock hold(lock_);
  return FindService(type);
}

Service* StorageManager::FindService(ServiceType type) {
  const auto found = std::ranges::find(services_, type, &Service::GetServiceType);
  return found != services_.end() ? found->get() : nullptr;
}

const StorageManager::StorageInfo* StorageManager::FindStorage(std::string_view path) {
  for (const StorageInfo& storage : storages_) {
    if (path.find(storage.name) != path.npos) return &storage;
  }
  return nullptr;
}

int32_t StorageManager::GetStorage(std::string_view path, std::shared_ptr<Storage>& out) {
  const base::Lock hold(lock_);
  const StorageInfo* const storage = FindStorage(path);
  if (storage != nullptr) return storage->service->CreateStorage(path, out);
  out.reset();
  return kNotFound;
}

String StorageManager::get_storage_name(std::string_view path) {
  const base::Lock hold(lock_);
  const StorageInfo* const storage = FindStorage(path);
  return storage != nullptr ? storage->name : String();
}

int32_t StorageManager::GetStorageNameList(std::vector<String>& out) {
  const base::Lock hold(lock_);
  out.clear();
  const std::span<const StorageInfo> storages = storages_;
  return OrNoMemory([&] {
    for (const StorageInfo& storage : storages) out.push_back(storage.name);
    return 0;
  });
}

void StorageManager::AttachAll(Service& service) {
  service.SearchStorage();
  for (String name; service.NextStorage(name) == 0;) Attach(service, name);
}

void StorageManager::Attach(Service& service, std::string_view name) {
  storages_.push_back({&service, String(name)});
  base::TellEach(storage_listeners_, &StorageEventListener::OnStorageAttached, name);
}

void StorageManager::DetachAll(const Service& service) {
  for (size_t row = 0; row < storages_.size();) {
    if (storages_[row].service == &service) {
      Detach(row);
    } else {
      ++row;
    }
  }
}

void StorageManager::Detach(size_t row) {
  base::TellEach(storage_listeners_, &StorageEventListener::OnStorageDetached,
                 std::string_view(storages_[row].name));
  storages_.erase(storages_.begin() + row);
}

void StorageManager::NotifyStorageAttached(std::string_view name, ServiceType type) try {
  const base::Lock hold(lock_);
  if (Service* const service = FindService(type)) Attach(*service, name);
} catch (const std::bad_alloc&) {
  // The storage stays unknown until an Update.
}

void StorageManager::NotifyStorageDetached(std::string_view name) {
  const base::Lock hold(lock_);
  const auto row = std::ranges::find(storages_, name, &StorageInfo::name);
  if (row != storages_.end()) Detach(row - storages_.begin());
}

int32_t StorageManager::RegisterListener(StorageEventListener* listener) {
  const base::Lock hold(lock_);
  return Enter(storage_listeners_, listener);
}

int32_t StorageManager::RegisterListener(ItemEventListener* listener) {
  const base::Lock hold(lock_);
  return Enter(item_listeners_, listener);
}

int32_t StorageManager::UnregisterListener(const StorageEventListener* listener) {
  const base::Lock hold(lock_);
  return TakeOut(storage_listeners_, listener);
}

int32_t StorageManager::UnregisterListener(const ItemEventListener* listener) {
  const base::Lock hold(lock_);
  return TakeOut(item_listeners_, listener);
}

void StorageManager::NotifyCreate(std::string_view path, bool recursive) {
  const base::Lock hold(lock_);
  base::TellEach(item_listeners_, &ItemEventListener::OnCreate, path, recursive);
}

void StorageManager::NotifyWriteClose(std::string_view path) {
  const base::Lock hold(lock_);
  base::TellEach(item_listeners_, &ItemEventListener::OnWriteClose, path);
}

void StorageManager::NotifyRemove(std::string_view path, bool recursive) {
  const base::Lock hold(lock_);
  base::TellEach(item_listeners_, &ItemEventListener::OnRemove, path, recursive);
}

void StorageManager::NotifySetMetadata(std::string_view path) {
  const base::Lock hold(lock_);
  base::TellEach(item_listeners_, &ItemEventListener::OnSetMetadata, path);
}

}  // namespace AbstractStorage
