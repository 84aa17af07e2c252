#include "abstract_storage/local/local_content.h"

#include <algorithm>

#include "abstract_storage/local/local_record.h"
#include "abstract_storage/storage_manager.h"
#include "metadata_reader_writer/reader_writer.h"

namespace AbstractStorage {

using kroMetadataReaderWriter::getMimeType;

int32_t GetLocalStat(const String& path, Stat& out) {
  qam::FileStat status;
  if (const int32_t result = qam::LocalFile::Getstat(path.c_str(), &status); result < 0) {
    return result;
  }
  out = {status.size, status.mode, status.status_change_time, status.access_time,
         status.modification_time};
  return 0;
}

LocalContent::LocalContent(std::string_view path)
    : Content(ServiceType::kLocal, path), extension_(GetExtension(path)) {
  if (!path.empty()) getMimeType(path, mime_types_);
}

int32_t LocalContent::writeExternal(Content& target) {
  return WriteLocalRecord(target, *this, extension_);
}

int32_t LocalContent::readExternal(Content& source) {
  const int32_t result = ReadLocalRecord(source, GetType(), path_, extension_);
  if (result == 0) getMimeType(path_, mime_types_);
  return result;
}

int32_t LocalContent::ParseMetadata(const Metadata* request, Metadata* output) {
  if (output == nullptr) return kBadArgument;
  return OrNoMemory([&] {
    const Metadata everything;
    const int32_t result =
        kroMetadataReaderWriter::readMetadata(path_, request ? *request : everything, 0, *output);
    if (result == 0) mime_types_ = {output->mimeType};
    return result;
  });
}

int32_t LocalContent::Rename(std::string_view new_path) {
  return OrNoMemory([&] {
    String path(new_path);
    String extension(GetExtension(path));
    const int32_t result = qam::LocalFile::RenameFile(path_.c_str(), path.c_str());
    if (result < 0) return result;
    if (extension != extension_) getMimeType(path, mime_types_);
    extension_ = std::move(extension);
    MoveTo(std::move(path));
    return 0;
  });
}

int32_t LocalContent::Open(int32_t mode, uint16_t permission) {
  const qam::File::OpenArg argument = {file_.GetFileType(), path_.c_str(),
                                       static_cast<uint32_t>(mode), permission};
  const int32_t result = file_.Open(&argument);
  if (result == 0) mode_ = mode;
  return result;
}

int32_t LocalContent::Close() {
  if (const int32_t result = file_.Close(); result < 0) return result;
  StorageManager& manager = *StorageManager::GetInstance();
  if (mode_ & platform::kCreate) manager.NotifyCreate(path_, false);
  if (mode_ & (platform::kWriteOnly | platform::kReadWrite)) manager.NotifyWriteClose(path_);
  return 0;
}

int32_t LocalContent::Read(void* buffer, int32_t size, int32_t& done) {
  done = size < 0 ? kBadArgument : file_.Read(buffer, size);
  return std::min(done, 0);
}

int32_t LocalContent::Write(const void* data, int32_t size, int32_t& done) {
  done = size < 0 ? kBadArgument : file_.Write(data, size);
  return std::min(done, 0);
}

int32_t LocalContent::SeekByte(int64_t offset, int32_t whence, int64_t& position) {
  position = file_.Seek(offset, whence);
  return position < 0 ? static_cast<int32_t>(position) : 0;
}

int32_t LocalContent::Remove() {
  const int32_t result = qam::LocalFile::RemoveFile(path_.c_str());
  if (result == 0) StorageManager::GetInstance()->NotifyRemove(path_, false);
  return result;
}

}  // namespace AbstractStorage
