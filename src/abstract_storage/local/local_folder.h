// A directory of the device. What it can't make or remove gives kFailed; what it does is told to
// the manager's listeners.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/folder.h"
#include "common_lib/qam/file/dir.h"

namespace AbstractStorage {

// A path where there is nothing counts as removed.
int32_t RemoveLocalPath(std::string_view path, bool recursive);

class LocalFolder final : public Folder {
 public:
  explicit LocalFolder(std::string_view path) : Folder(ServiceType::kLocal, path) {}

  int32_t writeExternal(Content& target) override;
  int32_t readExternal(Content& source) override;
  int32_t GetStat(Stat& out) const override;

  // These pass on the codes of qam::Dir, such as kDirErrorNoEntry at the end. "." and ".." are
  // folders and a link is a content. Without a filter, any other kind of entry gives kFailed, and
  // the listing goes on.
  int32_t Open(ItemType filter) override;
  int32_t Close() override;
  int32_t NextItem(std::shared_ptr<Item>& out) override;

  int32_t Remove(bool recursive) override { return RemoveLocalPath(path_, recursive); }
  int32_t NewFolder(std::string_view name, std::shared_ptr<Folder>& out) override;
  int32_t RemoveFolder(std::string_view name, bool recursive) override;
  int32_t NewContent(std::string_view name, std::shared_ptr<Content>& out) override;
  int32_t RemoveContent(std::string_view name) override;

 private:
  ItemType filter_ = ItemType::kAny;
  qam::Dir directory_;
};

}  // namespace AbstractStorage
