#include "abstract_storage/content.h"

#include "abstract_storage/storage_manager.h"

namespace AbstractStorage {

int32_t Content::Rename(std::string_view new_path) {
  return OrNoMemory([&] {
    MoveTo(String(new_path));
    return 0;
  });
}

void Content::MoveTo(String new_path) {
  StorageManager::GetInstance()->NotifyRemove(path_, false);
  StorageManager::GetInstance()->NotifyCreate(new_path, false);
  path_ = std::move(new_path);
}

std::string_view Content::GetExtension(std::string_view path) {
  const size_t dot = path.rfind('.');
  return dot != path.npos ? path.substr(dot + 1) : "";
}

}  // namespace AbstractStorage
