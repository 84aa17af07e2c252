// A storage to which files can only be uploaded. It has a single folder, whose path is the
// storage's name and "/me". NewContent makes an object of the class `Upload` there, and ignores the
// name that the caller gives it. What has been uploaded can't be listed, found or removed.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/storage.h"

namespace AbstractStorage {

template <typename Upload>
class UploadFolder final : public Folder {
 public:
  explicit UploadFolder(std::string_view path) : Folder(Upload::kService, path) {}

  int32_t NewContent(std::string_view, std::shared_ptr<Content>& out) override {
    return MakeItem<Upload>(out, path_);
  }
};

template <typename Upload>
class UploadStorage : public Storage {
 public:
  static constexpr ServiceType kService = Upload::kService;
  static constexpr std::string_view kName = Upload::kStorageName;

  UploadStorage() : Storage(kService, kName) {}

  // Stores the folder in `out`. Returns kNotFound for any other path, even for the folder's own
  // path with a final "/".
  int32_t GetItem(std::string_view path, std::shared_ptr<Item>& out) final {
    return Find(path, out);
  }
  // Stores the folder in `out`. Returns kNotFound for any other path, even for the folder's own
  // path with a final "/".
  int32_t GetForder(std::string_view path, std::shared_ptr<Folder>& out) final {
    return Find(path, out);
  }

 private:
  static int32_t Find(std::string_view path, auto& out) {
    if (!path.starts_with(kName) || path.substr(kName.size()) != "/me") return kNotFound;
    return MakeItem<UploadFolder<Upload>>(out, path);
  }
};

}  // namespace AbstractStorage
