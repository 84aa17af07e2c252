// A photo, a video or a post at a web service.
//
// A new one is uploaded by writing it like a file: call SetMetadata, then Open with kUploadMode,
// then Write until "filesize" bytes are written, and Close. After that its path ends with the id
// that the service has given it, and it can't be opened again: Open returns kConflict.
//
// If the upload fails, the object may be opened again. If it is destroyed while it is open, the
// request is aborted.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/content.h"
#include "abstract_storage/web/attributes.h"
#include "abstract_storage/web/web_client.h"

namespace AbstractStorage {

class WebContent : public Content {
 public:
  // Stores the attributes. "content_type" also sets the media types.
  int32_t SetMetadata(const Metadata& record) final;
  // Until the upload is complete, this stores only "content_length", the length of the request. It
  // is 0 before Open.
  int32_t ParseMetadata(const Metadata* request, Metadata* output) final;
  int32_t Rename(std::string_view) final { return kNotImplemented; }

  // Begins the upload. Returns kBadArgument for any mode but kUploadMode, and for a file that is
  // too large for the service.
  int32_t Open(int32_t mode, uint16_t permission) final;
  int32_t Write(const void* data, int32_t size, int32_t& done) override;
  int32_t Close() final;

 protected:
  WebContent(ServiceType service, std::string_view path, bool uploaded)
      : Content(service, path), uploaded_(uploaded) {}

  // Marks this object as uploaded, and adds the id to its path.
  void SetUploaded(std::string_view id);

  Attributes attributes_;

 private:
  virtual WebClient& client() = 0;
  // Does the work of Open. May throw std::bad_alloc.
  virtual int32_t StartUpload() = 0;
  // Does the work of Close. May throw std::bad_alloc.
  virtual int32_t FinishUpload() = 0;
  // Does the work of ParseMetadata after the upload. May throw std::bad_alloc.
  virtual int32_t DescribeUploaded(const Metadata* request, Metadata& output) = 0;

  bool uploaded_;
};

}  // namespace AbstractStorage
