// A content of a web service. A new one is an upload that is driven like the writing of a file:
// SetMetadata, Open with kUploadMode, Write until "filesize" bytes are written, Close. Then it is
// uploaded, its path ends with the id that the service has given it, and Open gives kConflict.
//
// After a failure it is still new and may be opened again. One that is dropped while it is open
// breaks its request off.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/content.h"
#include "abstract_storage/web/attributes.h"
#include "abstract_storage/web/web_client.h"

namespace AbstractStorage {

class WebContent : public Content {
 public:
  // "content_type" also sets the media types.
  int32_t SetMetadata(const Metadata& record) final;
  // Until it is uploaded there is only "content_length", which Open has announced.
  int32_t ParseMetadata(const Metadata* request, Metadata* output) final;
  int32_t Rename(std::string_view) final { return kNotImplemented; }

  // kBadArgument also for a file that is too large for the service.
  int32_t Open(int32_t mode, uint16_t permission) final;
  int32_t Write(const void* data, int32_t size, int32_t& done) override;
  int32_t Close() final;

 protected:
  WebContent(ServiceType service, std::string_view path, bool uploaded)
      : Content(service, path), uploaded_(uploaded) {}

  void SetUploaded(std::string_view id);

  Attributes attributes_;

 private:
  virtual WebClient& client() = 0;
  // These may throw for lack of memory.
  virtual int32_t StartUpload() = 0;
  virtual int32_t FinishUpload() = 0;
  virtual int32_t DescribeUploaded(const Metadata* request, Metadata& output) = 0;

  bool uploaded_;
};

}  // namespace AbstractStorage
