// The storage "facebook:". The last segment of a path names an object: "facebook:/me/" is the user,
// and "facebook:/me/ID" is an album, a photo or a video. Every lookup is a request to the service.
// It needs the metadata "access_token".
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/storage.h"
#include "abstract_storage/web/attributes.h"
#include "abstract_storage/web/web_service.h"

namespace AbstractStorage {

class FacebookStorage final : public Storage {
 public:
  static constexpr ServiceType kService = ServiceType::kFacebook;
  static constexpr std::string_view kName = "facebook:";

  FacebookStorage() : Storage(kService, kName) {}

  int32_t SetMetadata(const Metadata& record) override { return attributes_.Take(record); }

  int32_t GetRootFolder(std::shared_ptr<Folder>& out) override;
  bool IsExist(std::string_view path) override;
  int32_t GetItem(std::string_view path, std::shared_ptr<Item>& out) override;
  // Returns kNoSuchItem if the object is a photo or a video.
  int32_t GetForder(std::string_view path, std::shared_ptr<Folder>& out) override;
  // Returns kNoSuchItem if the object is a user or an album.
  int32_t GetContent(std::string_view path, std::shared_ptr<Content>& out) override;

  // Returns how many segments follow the storage's name: 0 for "facebook:/", 1 for "facebook:/me"
  // and "facebook:/me/", and -1 for an empty path.
  static int32_t countPathDepth(std::string_view path);

 private:
  // Asks for the object that `path` names, and lets `make` turn it into an item.
  int32_t LookUp(std::string_view path, auto& out, auto make);

  Attributes attributes_;
};

using FacebookService = WebService<FacebookStorage>;

}  // namespace AbstractStorage
