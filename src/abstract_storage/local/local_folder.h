// A directory of the device. If an item can't be made or removed, the result is kFailed. Each
// change is reported to the storage manager's listeners.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/folder.h"
#include "common_lib/qam/file/dir.h"

namespace AbstractStorage {

// Removes a directory, including everything in it if `recursive` is true. It succeeds if there is
// nothing at the path.
int32_t RemoveLocalPath(std::string_view path, bool recursive);

class LocalFolder final : public Folder {
 public:
  explicit LocalFolder(std::string_view path) : Folder(ServiceType::kLocal, path) {}

  int32_t writeExternal(Content& target) override;
  int32_t readExternal(Content& source) override;
  int32_t GetStat(Stat& out) const override;

  // Begins to list the entries of the directory. Returns the codes of qam::Dir.
  int32_t Open(ItemType filter) override;
  int32_t Close() override;
  // Stores the next entry in `out`: a LocalFolder for a directory, even for "." and "..", and a
  // LocalContent for a file or a link. If Open was given a filter, skips all entries of other
  // types. Without a filter, an entry that is neither a directory nor a file or link makes this
  // return kFailed, and the next call continues after it. Returns the codes of qam::Dir, such as
  // kDirErrorNoEntry after the last entry.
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
