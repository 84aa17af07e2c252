// A user or an album of the social network. It takes "access_token".
//
// A folder from NewFolder becomes an album of the user when it is opened, by its "title",
// "description" and "privacy". The names of new items are ignored: the service gives the ids.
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
  // kNotFound until it exists.
  int32_t ParseMetadata(const Metadata* request, Metadata* output) override;

  // Lists the first page each of albums, photos and videos, whatever the filter. A list that can't
  // be had is left out; one that is not JSON is the end.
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
