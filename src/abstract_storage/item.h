// Media can be stored in a local folder or at a web service, and all these places have the same
// interface: a tree of items. An item is a Storage, a Folder or a Content. A Storage finds the
// other items by their paths. A Folder lists its items and makes new ones. A Content, such as a
// photo, is read and written like a file. An upload looks like this:
//
//   manager->GetStorage("twitter:", storage);
//   storage->GetForder("twitter:/me", folder);
//   folder->NewContent("", content);
//   content->SetMetadata(record);
//   content->Open(kUploadMode, 0);   Write ...   Close
//
// The functions return 0 or a negative code (storage_error.h). An item that doesn't offer an
// operation returns kNotImplemented, and kNoMemory is returned when the heap is full. Only one
// thread at a time may use an item. An item stays usable when its service is unloaded.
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
  int64_t status_change_time;  // seconds since 1970
  int64_t access_time;         // seconds since 1970
  int64_t modification_time;   // seconds since 1970
};

class Content;

// An object that can be stored as a record.
class Serializable {
 public:
  // Writes the record into `target`, which is opened and closed here.
  virtual int32_t writeExternal(Content& /*target*/) { return kNotImplemented; }
  // Reads the record from `source`, which is opened and closed here.
  virtual int32_t readExternal(Content& /*source*/) { return kNotImplemented; }

 protected:
  ~Serializable() = default;
};

class Item : public Serializable {
 public:
  virtual ~Item() = default;
  Item(const Item&) = delete;
  Item& operator=(const Item&) = delete;

  // Stores the item's metadata in `output`. `request` names the fields that are wanted; null stands
  // for all.
  virtual int32_t ParseMetadata(const Metadata* /*request*/, Metadata* /*output*/) {
    return kNotImplemented;
  }
  // Sets credentials and other attributes. Those from earlier calls stay. They apply only to this
  // item, not to items that it makes.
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
  // Returns the name of the storage that the path belongs to, or an empty text if no loaded service
  // has such a storage.
  String GetStorageName() const;
  // Returns the item's name: for a storage the whole path, for a Content the last segment of the
  // path, and for a folder the last segment with its "/". The name of a folder at the top is only
  // "/".
  std::string_view GetName() const;
  // Returns the last segment of a path without a final "/".
  static std::string_view GetName(std::string_view path);

  // Sets a text in a record, and replaces an earlier field with this key. Throws std::bad_alloc.
  static void set_meta(Metadata& record, std::string_view key, std::string_view text);
  // Sets a number in a record, and replaces an earlier field with this key. Throws std::bad_alloc.
  static void set_meta(Metadata& record, std::string_view key, uint64_t number);

 protected:
  Item(ServiceType service, ItemType type, String path)
      : path_(std::move(path)), service_(service), type_(type) {}

  String path_;

 private:
  const ServiceType service_;
  const ItemType type_;
};

// Makes an item of the class `T` in the storages' memory. If that is full, it returns kNoMemory,
// and `out` stays as it is.
template <typename T, typename Base>
int32_t MakeItem(std::shared_ptr<Base>& out, const auto&... arguments) {
  return OrNoMemory([&] {
    out = std::allocate_shared<T>(StlAlloc<T>(), arguments...);
    return 0;
  });
}

// Returns the result of `look_up`, which sets `out`. If it fails, `out` becomes empty.
int32_t EmptyOnFailure(auto& out, auto&& look_up) {
  const int32_t result = OrNoMemory(look_up);
  if (result < 0) out.reset();
  return result;
}

}  // namespace AbstractStorage
