// One tree of items for every place that media go to: a storage finds folders and contents by their
// paths, a folder lists and makes them, and a content is read and written like a file.
//
//   manager->GetStorage("twitter:", storage);
//   storage->GetForder("twitter:/me", folder);
//   folder->NewContent("", content);
//   content->SetMetadata(record);
//   content->Open(kUploadMode, 0);   Write ...   Close
//
// Results are 0 or negative (storage_error.h). What an item does not offer gives kNotImplemented,
// and a full heap kNoMemory. An item serves one thread at a time; it may outlive its service.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>

#include "abstract_storage/memory.h"
#include "metadata_reader_writer/metadata.h"

namespace AbstractStorage {

using kroMetadataReaderWriter::Metadata;

enum class ServiceType : int32_t { kLocal = 0, kFacebook = 1, kYoutube = 2, kTwitter = 3 };
enum class ItemType : int32_t { kAny = 0, kStorage = 1, kFolder = 2, kContent = 3 };

struct Stat {
  int64_t size;
  uint32_t mode;               // type and permission bits
  int64_t status_change_time;  // seconds since 1970, like the others
  int64_t access_time;
  int64_t modification_time;
};

class Content;

// Can be written into a content, which is opened and closed for it, and be read back.
class Serializable {
 public:
  virtual int32_t writeExternal(Content& /*target*/) { return kNotImplemented; }
  virtual int32_t readExternal(Content& /*source*/) { return kNotImplemented; }

 protected:
  ~Serializable() = default;
};

class Item : public Serializable {
 public:
  virtual ~Item() = default;
  Item(const Item&) = delete;
  Item& operator=(const Item&) = delete;

  // `request` names the fields that are wanted, or is null.
  virtual int32_t ParseMetadata(const Metadata* /*request*/, Metadata* /*output*/) {
    return kNotImplemented;
  }
  // Credentials and attributes. They add to those of earlier calls, and are not handed on to the
  // items that this one makes.
  virtual int32_t SetMetadata(const Metadata&) { return kNotImplemented; }
  virtual int32_t GetThumbnail(std::shared_ptr<Content>&) const { return kNotImplemented; }
  virtual int32_t CreateThumbnail(void* /*source*/, std::shared_ptr<Content>&) const {
    return kNotImplemented;
  }
  virtual int32_t GetStat(Stat&) const { return kNotImplemented; }
  virtual int32_t Rename(std::string_view /*new_path*/) { return kNotImplemented; }

  uint64_t GetCapability() const;
  ItemType GetType() const { return type_; }
  ServiceType GetService() const { return service_; }

  const String& GetPathName() const { return path_; }
  // Empty while no loaded service serves the path.
  String GetStorageName() const;
  // A part of the path: all for a storage, the last segment for a content, and that with its "/"
  // for a folder. A folder at the top is just "/".
  std::string_view GetName() const;
  // The last segment, whether a "/" follows it or not.
  static std::string_view GetName(std::string_view path);

  // In place of an earlier field with the key. Throws std::bad_alloc.
  static void set_meta(Metadata& record, std::string_view key, std::string_view text);
  static void set_meta(Metadata& record, std::string_view key, uint64_t number);

 protected:
  Item(ServiceType service, ItemType type, String path)
      : path_(std::move(path)), service_(service), type_(type) {}

  String path_;

 private:
  const ServiceType service_;
  const ItemType type_;
};

// Makes a `T` in the storages' memory. `out` stays as it is when that is full.
template <typename T, typename Base>
int32_t MakeItem(std::shared_ptr<Base>& out, const auto&... arguments) {
  return OrNoMemory([&] {
    out = std::allocate_shared<T>(StlAlloc<T>(), arguments...);
    return 0;
  });
}

// For a lookup, which hands out nothing when it fails.
int32_t EmptyOnFailure(auto& out, auto&& look_up) {
  const int32_t result = OrNoMemory(look_up);
  if (result < 0) out.reset();
  return result;
}

}  // namespace AbstractStorage
