// A file, a photo, a video or a post (item.h).
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "abstract_storage/item.h"
#include "platform/file.h"

namespace AbstractStorage {

// The one mode in which the contents of the web services open.
constexpr int32_t kUploadMode = platform::kWriteOnly | platform::kCreate;

class Content : public Item {
 public:
  // `mode` is made of platform::OpenFlag; `permission` is for a file that is created.
  virtual int32_t Open(int32_t mode, uint16_t permission) = 0;
  virtual int32_t Close() = 0;
  // `done` is 0 at the end.
  virtual int32_t Read(void* /*buffer*/, int32_t /*size*/, int32_t& /*done*/) {
    return kNotImplemented;
  }
  virtual int32_t Write(const void* data, int32_t size, int32_t& done) = 0;
  virtual int32_t SeekByte(int64_t /*offset*/, int32_t /*whence*/, int64_t& /*position*/) {
    return kNotImplemented;
  }
  virtual int32_t SeekTime(int64_t /*time*/, int64_t& /*position*/) { return kNotImplemented; }
  virtual int32_t Flush() { return kNotImplemented; }
  virtual int32_t Remove() { return kNotImplemented; }
  // Takes the new path and tells the listeners. The storage itself is left to the derived class.
  int32_t Rename(std::string_view new_path) override;

  // Codes of metadata_reader_writer/media_type.h.
  const std::vector<uint32_t>& GetMimeTypes() const { return mime_types_; }
  // What follows the last ".", be it in the name of a folder.
  static std::string_view GetExtension(std::string_view path);

 protected:
  Content(ServiceType service, std::string_view path)
      : Item(service, ItemType::kContent, String(path)) {}

  // Rename's work; needs no memory.
  void MoveTo(String new_path);

  std::vector<uint32_t> mime_types_;
};

}  // namespace AbstractStorage
