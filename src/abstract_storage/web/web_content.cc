#include "abstract_storage/web/web_content.h"

#include "metadata_reader_writer/media_type.h"

namespace AbstractStorage {

int32_t WebContent::SetMetadata(const Metadata& record) {
  return OrNoMemory([&] {
    const int32_t result = attributes_.Take(record);
    kroMetadataReaderWriter::Value given;
    if (record.getFieldCount() > 0 && record.getValue("content_type", given) == 0) {
      mime_types_.clear();
      uint32_t code;
      if (kroMediaType::getInt(attributes_.Text("content_type"), code) == 0) mime_types_ = {code};
    }
    return result;
  });
}

int32_t WebContent::ParseMetadata(const Metadata* request, Metadata* output) {
  if (output == nullptr) return kBadArgument;
  return OrNoMemory([&] {
    if (uploaded_) return DescribeUploaded(request, *output);
    set_meta(*output, "content_length", attributes_.Number("content_length"));
    return 0;
  });
}

int32_t WebContent::Open(int32_t mode, uint16_t) {
  if (mode != kUploadMode) return kBadArgument;
  if (uploaded_) return kConflict;
  const int32_t result = OrNoMemory([&] { return StartUpload(); });
  if (result < 0) client().termHttp();
  return result;
}

int32_t WebContent::Write(const void* data, int32_t size, int32_t& done) {
  const bool valid = size == 0 || (size > 0 && data != nullptr);
  const int32_t result = valid ? client().SendContent(data, size) : kBadArgument;
  done = result < 0 ? 0 : size;
  return result;
}

int32_t WebContent::Close() {
  return OrNoMemory([&] { return FinishUpload(); });
}

void WebContent::SetUploaded(std::string_view id) {
  path_ += id;
  uploaded_ = true;
}

}  // namespace AbstractStorage
