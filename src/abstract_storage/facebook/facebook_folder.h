// A user of the social network, or one of the user's albums. It needs the metadata "access_token".
//
// A folder from NewFolder does not exist yet. When it is opened, the service makes an album with
// its "title", "description" and "privacy". The names that callers give to new items are ignored,
// because the service gives them ids.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "abstract_storage/folder.h"
#include "abstract_storage/web/attributes.h"

namespace AbstractStorage {

class FacebookFolder final : public Folder {
 public:
  FacebookFolder(std::string_view path, bool exists)
      : Folder(ServiceType::kFacebook, path), exists_(exists) {}

  int32_t SetMetadata(const Metadata& record) override { return attributes_.Take(record); }
  // Returns kNotFound until the folder exists.
  int32_t ParseMetadata(const Metadata* request, Metadata* output) override;

  // Lists the albums, the photos and the videos, but only the first page of each. The filter is
  // ignored. If the service refuses one of these lists, it is left out. After an answer that is not
  // JSON, no more lists are requested.
  int32_t Open(ItemType filter) override;
  int32_t Close() override;
  int32_t NextItem(std::shared_ptr<Item>& out) override;

  int32_t NewFolder(std::string_view name, std::shared_ptr<Folder>& out) override;
  int32_t NewContent(std::string_view name, std::shared_ptr<Content>& out) override;

 private:
  struct Entry {
    String id;
    ItemType type;
  };

  int32_t CreateAlbum();
  bool List(std::string_view list, ItemType type);

  bool exists_;
  Attributes attributes_;
  std::vector<Entry, StlAlloc<Entry>> entries_;
  size_t next_ = 0;
};

}  // namespace AbstractStorage
