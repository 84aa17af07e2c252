#include "abstract_storage/local/local_folder.h"

#include "abstract_storage/local/local_content.h"
#include "abstract_storage/local/local_record.h"
#include "abstract_storage/storage_manager.h"

namespace AbstractStorage {

int32_t RemoveLocalPath(std::string_view path, bool recursive) {
  return OrNoMemory([&] {
    const auto remove = recursive ? qam::Dir::RemoveRecursive : qam::Dir::Remove;
    if (remove(String(path).c_str()) < 0) return kFailed;
    StorageManager::GetInstance()->NotifyRemove(path, recursive);
    return 0;
  });
}

int32_t LocalFolder::writeExternal(Content& target) { return WriteLocalRecord(target, *this); }

int32_t LocalFolder::readExternal(Content& source) {
  String no_extension;
  return ReadLocalRecord(source, GetType(), path_, no_extension);
}

int32_t LocalFolder::GetStat(Stat& out) const { return GetLocalStat(path_, out) < 0 ? kFailed : 0; }

int32_t LocalFolder::Open(ItemType filter) {
  filter_ = filter;
  return directory_.Open(path_.c_str());
}

int32_t LocalFolder::Close() {
  directory_.Close();
  return 0;
}

int32_t LocalFolder::NextItem(std::shared_ptr<Item>& out) {
  const auto wanted = [&](ItemType type) { return filter_ == ItemType::kAny || filter_ == type; };
  return OrNoMemory([&] {
    for (qam::DirEnt entry;;) {
      if (const int32_t result = directory_.Read(&entry); result < 0) return result;
      if (entry.type == qam::DirEnt::kDirectory && wanted(ItemType::kFolder)) {
        return MakeItem<LocalFolder>(out, Join(path_, entry.name));
      }
      if (entry.type == qam::DirEnt::kFileOrLink && wanted(ItemType::kContent)) {
        return MakeItem<LocalContent>(out, Join(path_, entry.name));
      }
      if (filter_ == ItemType::kAny) return kFailed;
    }
  });
}

int32_t LocalFolder::NewFolder(std::string_view name, std::shared_ptr<Folder>& out) {
  return OrNoMemory([&] {
    std::shared_ptr<Folder> folder;
    const int32_t result = MakeItem<LocalFolder>(folder, Join(path_, name, "/"));
    if (result < 0) return result;
    if (qam::Dir::Create(folder->GetPathName().c_str(), 0700) < 0) return kFailed;
    out = folder;
    StorageManager::GetInstance()->NotifyCreate(folder->GetPathName(), false);
    return 0;
  });
}

int32_t LocalFolder::RemoveFolder(std::string_view name, bool recursive) {
  return OrNoMemory([&] { return RemoveLocalPath(Join(path_, name), recursive); });
}

int32_t LocalFolder::NewContent(std::string_view name, std::shared_ptr<Content>& out) {
  return OrNoMemory([&] { return MakeItem<LocalContent>(out, Join(path_, name)); });
}

int32_t LocalFolder::RemoveContent(std::string_view name) {
  return OrNoMemory([&] {
    const String path = Join(path_, name);
    if (qam::LocalFile::RemoveFile(path.c_str()) < 0) return kFailed;
    StorageManager::GetInstance()->NotifyRemove(path, false);
    return 0;
  });
}

}  // namespace AbstractStorage
