#include "abstract_storage/facebook/facebook_folder.h"

#include <algorithm>

#include "abstract_storage/facebook/facebook_content.h"
#include "abstract_storage/facebook/graph_object.h"

namespace AbstractStorage {
namespace {

constexpr GraphProperty kFolderProperties[] = {
    {"title", "name"},
    {"description", "description"},
    {"from/id", "from/id"},
    {"from/name", "from/name"},
    {"create_time", "created_time"},
    {"update_time", "updated_time"},
    {"cover_photo", "cover_photo"},
    {"privacy", "privacy"},
    {"type", "type"},
    {"can_upload", "can_upload", GraphProperty::kFlag},
};

void ReportWanted(const kro::Json::Value& object, const Metadata& request, Metadata& output) {
  std::string_view key;
  kroMetadataReaderWriter::Value value;
  for (int32_t index = 0; request.getField(index, key, value) == 0; ++index) {
    const auto property = std::ranges::find(kFolderProperties, key, &GraphProperty::key);
    if (property != std::end(kFolderProperties)) property->Report(object, output);
  }
}

}  // namespace

int32_t FacebookFolder::ParseMetadata(const Metadata* request, Metadata* output) {
  if (!exists_) return kNotFound;
  if (output == nullptr) return kBadArgument;
  return OrNoMemory([&] {
    kro::Json::Value object;
    if (const int32_t result = LookUpObject(attributes_, path_, object); result < 0) return result;
    if (request != nullptr) {
      ReportWanted(object, *request, *output);
    } else {
      for (const GraphProperty& property : kFolderProperties) property.Report(object, *output);
    }
    return 0;
  });
}

int32_t FacebookFolder::Open(ItemType) {
  return OrNoMemory([&] {
    if (const int32_t result = exists_ ? 0 : CreateAlbum(); result < 0) return result;
    entries_.clear();
    if (List("/albums", ItemType::kFolder) && List("/photos", ItemType::kContent)) {
      List("/videos/uploaded", ItemType::kContent);
    }
    return 0;
  });
}

int32_t FacebookFolder::CreateAlbum() {
  HttpResponse response;
  const int32_t result = FacebookAPI().CreateAlbum(
      attributes_.Text("access_token"), "me", attributes_.Text("title"),
      attributes_.Text("description"), attributes_.Text("privacy"), response);
  if (result < 0 || response.status != kHttpOk) return kRequestFailed;
  kro::Json::Value album;
  if (ParseJson(response.body, album) < 0) return 0;
  if (const auto& id = album["id"].getString(); !id.empty()) path_ += Join(id, "/");
  exists_ = true;
  return 0;
}

// Adds one of the folder's lists to `entries_`. Returns false if the caller must not ask for more
// lists.
bool FacebookFolder::List(std::string_view list, ItemType type) {
  HttpResponse response;
  if (AskForObject(attributes_, Join(GetName(path_), list), response) < 0) return true;
  kro::Json::Value page;
  if (ParseJson(response.body, page) < 0) return false;
  for (const kro::Json::Value& element : page["data"].getArray()) {
    entries_.push_back({String(element["id"].getString()), type});
  }
  return true;
}

int32_t FacebookFolder::Close() {
  entries_.clear();
  next_ = 0;
  return 0;
}

int32_t FacebookFolder::NextItem(std::shared_ptr<Item>& out) {
  if (next_ >= entries_.size()) return kNoSuchItem;
  return OrNoMemory([&] {
    const String path = path_ + entries_[next_].id;
    std::shared_ptr<Item> item;
    const int32_t result = entries_[next_].type == ItemType::kFolder
                               ? MakeItem<FacebookFolder>(item, path, true)
                               : MakeItem<FacebookContent>(item, path, true);
    if (result < 0) return result;
    ++next_;
    out = std::move(item);  // comes last, because `out` may hold the last reference to this folder
    return 0;
  });
}

int32_t FacebookFolder::NewFolder(std::string_view, std::shared_ptr<Folder>& out) {
  return MakeItem<FacebookFolder>(out, path_, false);
}

int32_t FacebookFolder::NewContent(std::string_view, std::shared_ptr<Content>& out) {
  return MakeItem<FacebookContent>(out, path_, false);
}

}  // namespace AbstractStorage
