// A Content is a file, a photo, a video or a post (item.h).
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "abstract_storage/item.h"
#include "platform/file.h"

namespace AbstractStorage {

// The mode for opening a Content of a web service. No other mode is accepted there.
constexpr int32_t kUploadMode = platform::kWriteOnly | platform::kCreate;

class Content : public Item {
 public:
  // Opens the file or upload. `mode` consists of flags of platform::OpenFlag. `permission` is used
  // only if this creates a file.
  virtual int32_t Open(int32_t mode, uint16_t permission) = 0;
  virtual int32_t Close() = 0;
  // Reads the next bytes. `done` becomes their number, which is 0 at the end.
  virtual int32_t Read(void* /*buffer*/, int32_t /*size*/, int32_t& /*done*/) {
    return kNotImplemented;
  }
  // Returns a positive number if a web service has already refused the upload, and wants no more of
  // it. Close then reports the refusal.
  virtual int32_t Write(const void* data, int32_t size, int32_t& done) = 0;
  virtual int32_t SeekByte(int64_t /*offset*/, int32_t /*whence*/, int64_t& /*position*/) {
    return kNotImplemented;
  }
  virtual int32_t SeekTime(int64_t /*time*/, int64_t& /*position*/) { return kNotImplemented; }
  virtual int32_t Flush() { return kNotImplemented; }
  virtual int32_t Remove() { return kNotImplemented; }
  // Changes the path of this object and tells the listeners. To rename a real file, a derived class
  // must override it.
  int32_t Rename(std::string_view new_path) override;

  // Returns the media types, as codes of metadata_reader_writer/media_type.h.
  const std::vector<uint32_t>& GetMimeTypes() const { return mime_types_; }
  // Returns what follows the last "." of the path, even if that is part of a folder's name.
  static std::string_view GetExtension(std::string_view path);

 protected:
  Content(ServiceType service, std::string_view path)
      : Item(service, ItemType::kContent, String(path)) {}

  // Does the work of Rename without needing memory.
  void MoveTo(String new_path);

  std::vector<uint32_t> mime_types_;
};

}  // namespace AbstractStorage
