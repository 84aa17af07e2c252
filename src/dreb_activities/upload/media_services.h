// All in which the uploads to the media services differ. A new service needs a number in
// KroDrebUploadService, a row here, and its storage (abstract_storage/module/storage_module.cc).
#pragma once

#include <cstdint>
#include <span>

#include "abstract_storage/item.h"
#include "dreb/engine/act.h"

namespace oru {

struct MediaService {
  KroDrebUploadService id;
  AbstractStorage::ServiceType storage_type;
  const char* folder;
  // Whether a task of the first sub type may name a folder in that one, by "album_id".
  bool has_albums;
  // The members of the parameter file that the content takes, under the same names.
  std::span<const char* const> texts;

  // Adds the credentials of the task's user to `record`.
  int32_t (*get_credentials)(const OruAct& activity, const OruCancel& cancel,
                             AbstractStorage::Metadata& record);
  // Whether the storage and the folder need them too.
  bool looks_folder_up;
  // Otherwise a content that was not written to its end is only dropped.
  bool closes_after_failure;

  uint32_t log_module;
  int32_t log_site;
  // Failures; 0 stands for that of the library below.
  int32_t no_parameters;
  int32_t not_json;
  int32_t no_mime_type;
};

// Null for a service that takes no uploads.
const MediaService* FindMediaService(int32_t id);

}  // namespace oru
