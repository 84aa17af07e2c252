#include "abstract_storage/facebook/facebook_storage.h"

#include <algorithm>

#include "abstract_storage/facebook/facebook_content.h"
#include "abstract_storage/facebook/facebook_folder.h"
#include "abstract_storage/facebook/graph_object.h"

namespace AbstractStorage {
namespace {

using kro::Json::Value;

bool Has(const Value& object, std::string_view member) {
  return object[member].getType() != kro::Json::ValueType::kNull;
}

bool IsAlbum(const Value& object) { return Has(object, "can_upload"); }
bool IsUserOrAlbum(const Value& object) { return Has(object, "gender") || IsAlbum(object); }

}  // namespace

int32_t FacebookStorage::countPathDepth(std::string_view path) {
  if (path.empty()) return -1;
  return static_cast<int32_t>(std::ranges::count(path, '/')) - path.ends_with('/');
}

int32_t FacebookStorage::GetRootFolder(std::shared_ptr<Folder>& out) {
  return MakeItem<FacebookFolder>(out, path_, true);
}

bool FacebookStorage::IsExist(std::string_view path) {
  HttpResponse response;
  return OrNoMemory([&] { return AskForObject(attributes_, GetName(path), response); }) == 0;
}

int32_t FacebookStorage::LookUp(std::string_view path, auto& out, auto make) {
  return EmptyOnFailure(out, [&] {
    Value object;
    const int32_t result = LookUpObject(attributes_, path, object);
    return result < 0 ? result : make(object);
  });
}

int32_t FacebookStorage::GetItem(std::string_view path, std::shared_ptr<Item>& out) {
  return LookUp(path, out, [&](const Value& object) {
    return countPathDepth(path) == 1 || IsAlbum(object)
               ? MakeItem<FacebookFolder>(out, path, true)
               : MakeItem<FacebookContent>(out, path, true);
  });
}

int32_t FacebookStorage::GetForder(std::string_view path, std::shared_ptr<Folder>& out) {
  return LookUp(path, out, [&](const Value& object) {
    return IsUserOrAlbum(object) ? MakeItem<FacebookFolder>(out, path, true) : kNoSuchItem;
  });
}

int32_t FacebookStorage::GetContent(std::string_view path, std::shared_ptr<Content>& out) {
  return LookUp(path, out, [&](const Value& object) {
    return IsUserOrAlbum(object) ? kNoSuchItem : MakeItem<FacebookContent>(out, path, true);
  });
}

}  // namespace AbstractStorage
