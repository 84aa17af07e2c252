#include "abstract_storage/local/local_storage.h"

#include <algorithm>

#include "abstract_storage/item_record.h"
#include "abstract_storage/local/local_content.h"
#include "abstract_storage/local/local_folder.h"
#include "abstract_storage/local/local_record.h"
#include "abstract_storage/storage_manager.h"

namespace AbstractStorage {
namespace {

// Returns the type of the item at a path, or kAny if there is none.
ItemType TypeAt(std::string_view path) {
  struct stat status;
  if (platform::Stat(String(path).c_str(), &status) < 0) return ItemType::kAny;
  return S_ISDIR(status.st_mode) ? ItemType::kFolder : ItemType::kContent;
}

int32_t MakeLocalItem(ItemType type, std::string_view path, std::shared_ptr<Item>& out) {
  return type == ItemType::kContent ? MakeItem<LocalContent>(out, path)
                                    : MakeItem<LocalFolder>(out, path);
}

int32_t MakeFolders(std::string_view path) {
  if (TypeAt(path) != ItemType::kAny) return 0;
  // With a final "/" CreateRecursive would make the last folder twice, and the second time it
  // fails.
  const String plain(path.substr(0, path.find_last_not_of('/') + 1));
  if (qam::Dir::CreateRecursive(plain.c_str(), 0755) < 0) return kFailed;
  StorageManager::GetInstance()->NotifyCreate(path, true);
  return 0;
}

}  // namespace

int32_t LocalStorage::GetRootFolder(std::shared_ptr<Folder>& out) {
  return MakeItem<LocalFolder>(out, path_);
}

int32_t LocalStorage::CreateRecursive(std::string_view path, ItemType type,
                                      std::shared_ptr<Item>& out) {
  return OrNoMemory([&] {
    if (TypeAt(path) != ItemType::kAny) return kConflict;
    const size_t folder_end = type == ItemType::kContent ? path.rfind('/') : path.npos;
    const int32_t result = MakeFolders(path.substr(0, std::max<size_t>(folder_end, 1)));
    return result < 0 ? result : MakeLocalItem(type, path, out);
  });
}

int32_t LocalStorage::RemoveRecursive(std::string_view path) { return RemoveLocalPath(path, true); }

int32_t LocalStorage::ChMod(std::string_view path, uint16_t mode) {
  return OrNoMemory(
      [&] { return platform::ChangeMode(String(path).c_str(), mode) < 0 ? kFailed : 0; });
}

bool LocalStorage::IsExist(std::string_view path) {
  return OrNoMemory([&] { return TypeAt(path) != ItemType::kAny ? 0 : kNoSuchItem; }) == 0;
}

int32_t LocalStorage::GetItem(std::string_view path, std::shared_ptr<Item>& out) {
  return EmptyOnFailure(out, [&] {
    const ItemType type = TypeAt(path);
    return type != ItemType::kAny ? MakeLocalItem(type, path, out) : kNoSuchItem;
  });
}

int32_t LocalStorage::GetForder(std::string_view path, std::shared_ptr<Folder>& out) {
  return EmptyOnFailure(out, [&] {
    return TypeAt(path) == ItemType::kFolder ? MakeItem<LocalFolder>(out, path) : kNoSuchItem;
  });
}

int32_t LocalStorage::GetContent(std::string_view path, std::shared_ptr<Content>& out) {
  return EmptyOnFailure(out, [&] {
    return TypeAt(path) == ItemType::kContent ? MakeItem<LocalContent>(out, path) : kNoSuchItem;
  });
}

int32_t LocalStorage::Serialize(Content& target, Item& item) {
  if (item.GetService() != ServiceType::kLocal) return kFailed;
  return item.GetType() != ItemType::kStorage ? item.writeExternal(target) : kNotImplemented;
}

int32_t LocalStorage::Deserialize(Content& source, std::shared_ptr<Item>& out) {
  String text;
  if (const int32_t result = ReadRecord(source, text); result < 0) return result;
  std::string_view rest = text;
  const std::optional<ItemType> type = TakeLocalRecordHead(rest);
  if (!type) return kNotImplemented;
  return EmptyOnFailure(out, [&] {
    if (type != ItemType::kFolder && type != ItemType::kContent) return kNotImplemented;
    const int32_t result = MakeLocalItem(*type, "", out);
    return result < 0 ? result : out->readExternal(source);
  });
}

}  // namespace AbstractStorage
