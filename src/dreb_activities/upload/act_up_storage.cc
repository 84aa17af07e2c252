#include "dreb_activities/upload/act_up_storage.h"

#include <string_view>

#include "abstract_storage/stop_scope.h"
#include "abstract_storage/storage_manager.h"
#include "base/scope_exit.h"
#include "common_lib/qam/file/local_file.h"
#include "dreb/base/ut.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"
#include "dreb_activities/upload/media_services.h"
#include "dreb_activities/upload/upload_error.h"
#include "platform/file.h"
#include "platform/log.h"

namespace oru {
namespace {

using AbstractStorage::Folder;
using AbstractStorage::Item;
using AbstractStorage::Metadata;
using AbstractStorage::StorageManager;

constexpr KroDrebTaskRunState kUploaded = 6;

// Checks that the file is in the media folder, since the rest of the partition must never be
// uploaded. It first resolves ".." in the path.
int32_t toActualPath(orustring& path) {
  if (!path.starts_with('/') || OruUT::normalize(path) < 0) return kBadData;
  if (path.starts_with("/av_contents/")) path.insert(0, "/user");
  return path.starts_with("/user/av_contents/") ? 0 : kBadData;
}

int32_t OpenFolder(const MediaService& service, std::string_view album, const Metadata& credentials,
                   std::shared_ptr<Folder>& folder) {
  const auto authorize = [&](Item& item) {
    return service.looks_folder_up ? item.SetMetadata(credentials) : 0;
  };
  std::shared_ptr<AbstractStorage::Storage> storage;
  std::shared_ptr<Item> item;
  int32_t result = StorageManager::GetInstance()->GetStorage(service.folder, storage);
  if (result >= 0) result = authorize(*storage);
  if (result >= 0) result = storage->GetItem(orustring(service.folder).append(album), item);
  if (result < 0) return result;
  // The caller's album id may be that of a photo.
  if (item->GetType() != AbstractStorage::ItemType::kFolder) return AbstractStorage::kNoSuchItem;
  folder = std::static_pointer_cast<Folder>(item);
  return authorize(*folder);
}

}  // namespace

int32_t OruActUpStorage::run() {
  const KroDrebTaskRunState run_state = task_.getRunStatus();
  if (run_state == kNotBegun || run_state == kUploading) {
    // If this can't be stored now, the task probably couldn't store later that the file was
    // uploaded either, and the next run would upload it again.
    int32_t result = setRunState(kUploading);
    if (result >= 0) result = waitForNetwork();
    if (result >= 0) result = uploadWithStorage();
    if (result < 0 || task_.getRunStatus() != kUploaded) return result;
  } else if (run_state != kUploaded) {
    platform::Log("[DREB] ERROR [%04X][%d]\n", service_.log_module, service_.log_site);
    return kFailed;
  }
  setRunState(kUploaded);
  return kStopQuietly;
}

// Starts the storage manager and the service's storage, uploads, and ends both again. If one of
// them was already started, it isn't ended.
int32_t OruActUpStorage::uploadWithStorage() {
  const auto failed = [](int32_t start) {
    return start < 0 && start != AbstractStorage::kConflict;
  };
  StorageManager* const manager = StorageManager::GetInstance();
  if (manager == nullptr) return AbstractStorage::kNoMemory;

  const AbstractStorage::StopScope stop(stop_.get_token());
  const int32_t initialized = manager->Initialize();
  if (failed(initialized)) return initialized;
  const base::ScopeExit terminate([&] {
    if (initialized == 0) manager->Terminate();
  });
  const int32_t loaded = manager->Load(service_.storage_type);
  if (failed(loaded)) return loaded;
  const base::ScopeExit unload([&] {
    if (loaded == 0) manager->Unload(service_.storage_type);
  });
  return upload();
}

int32_t OruActUpStorage::upload() {
  Order order;
  if (const int32_t error = readOrder(order); error < 0) return error;
  if (!qam::LocalFile::IsFile(order.path.c_str())) return kNoFileToUpload;
  if (cancel_.IsCanceled()) return kCanceled;

  kro::Json::Value attributes;
  std::shared_ptr<Content> content;
  int32_t result = getMetadata(order.param_file, {service_.not_json, kBadParamFile}, attributes);
  if (result >= 0) result = newContent(order, attributes, content);
  if (result >= 0) result = send(order, *content);
  // This comes first, because it keeps the next run from uploading the file again. If somebody else
  // has changed the run state during the upload, it stays as it is.
  if (result >= 0 && task_.getRunStatus() == kUploading) result = setRunState(kUploaded);
  if (result < 0) return result;

  transferProgressed(sample(order.size));
  if (const int32_t error = finishTransfer(order.sub_type, service_.id); error < 0) return error;
  if (content->GetPathName().empty()) return kNoObjectPath;
  const std::string_view id = OruUT::getFileBaseName(content->GetPathName().c_str());
  return setValue(key::kUploadedObjectId, id);
}

// This is a separate function because this thread can't store anything while `values` exists.
int32_t OruActUpStorage::readOrder(Order& order) const {
  const StoredValues values(task_.id());
  int32_t result = values.result();
  if (result < 0) return service_.no_parameters != 0 ? service_.no_parameters : result;
  result = values.Read(key::kSubType, order.sub_type);
  if (result >= 0) result = values.Read(key::kItemSource, order.path);
  if (result >= 0) result = toActualPath(order.path);
  if (result >= 0) result = values.Read(key::kUploadMimeType, order.mime_type);
  if (result >= 0) result = values.Read(key::kUploadParamFile, order.param_file);
  return result < 0 ? result : values.Read(key::kItemLength, order.size);
}

int32_t OruActUpStorage::newContent(const Order& order, const kro::Json::Value& attributes,
                                    std::shared_ptr<Content>& content) const {
  std::string_view album;
  if (service_.has_albums && order.sub_type == KRO_DREB_TASK_SUB_TYPE_MEDIA_1) {
    album = attributes["album_id"].getString();
  }
  Metadata record;
  std::shared_ptr<Folder> folder;
  int32_t result = service_.get_credentials(*this, cancel_, record);
  if (result >= 0) result = OpenFolder(service_, album, record, folder);
  if (result >= 0) result = folder->NewContent("", content);
  if (result < 0) return result;

  if (order.mime_type.empty()) return service_.no_mime_type;
  for (const char* name : service_.texts) {
    const std::string_view text = attributes[name].getString();
    if (!text.empty()) Item::set_meta(record, name, text);
  }
  Item::set_meta(record, "filename", OruUT::getFileBaseName(order.path.c_str()));
  Item::set_meta(record, "filesize", order.size);
  Item::set_meta(record, "content_type", order.mime_type);
  return content->SetMetadata(record);
}

int32_t OruActUpStorage::send(const Order& order, Content& content) {
  OruFileEx file;
  if (file.Open(order.path.c_str(), platform::kReadOnlyFile) < 0) return kSourceEndedEarly;
  const auto has_grown = [&] {
    uint64_t size = 0;
    return file.GetLength(size) >= 0 && size > order.size;
  };
  if (has_grown()) return kBadData;
  if (const int32_t error = content.Open(AbstractStorage::kUploadMode, 0); error < 0) return error;
  startTransfer(order.size);
  const int32_t result = sendFile(file, order.size, [&](const void* data, uint32_t size) {
    int32_t written;
    return content.Write(data, static_cast<int32_t>(size), written);
  });
  if (result < 0) {
    if (service_.closes_after_failure) content.Close();
    return result;
  }
  // The file has grown while it was sent, so the service has only a part of it. Without Close the
  // request isn't complete, and the service drops the file.
  if (has_grown()) return kBadData;
  // Only the result of Close shows whether the service has accepted the file.
  return content.Close();
}

}  // namespace oru
