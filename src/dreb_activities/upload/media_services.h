// The table of all differences between the uploads to the media services. A new service needs a
// number in KroDrebUploadService, a row in this table, and a storage
// (abstract_storage/module/storage_module.cc).
#pragma once

#include <cstdint>
#include <span>

#include "abstract_storage/item.h"
#include "dreb/engine/act.h"

namespace oru {

struct MediaService {
  KroDrebUploadService id;
  AbstractStorage::ServiceType storage_type;
  // The folder in the storage to which files are uploaded.
  const char* folder;
  // Whether the parameter file of a task with sub type KRO_DREB_TASK_SUB_TYPE_MEDIA_1 may specify
  // an album in that folder ("album_id").
  bool has_albums;
  // The texts in the parameter file that are sent with the file, under the same names.
  std::span<const char* const> texts;

  // Adds the credentials of the task's user to `record`.
  int32_t (*get_credentials)(const OruAct& activity, const OruCancel& cancel,
                             AbstractStorage::Metadata& record);
  // Whether the storage asks the service for the folder. If so, the storage and the folder need the
  // credentials too.
  bool looks_folder_up;
  // Whether Close is also called after a failure. If not, the upload's object is only destroyed.
  bool closes_after_failure;

  uint32_t log_module;
  int32_t log_site;
  int32_t no_parameters;  // the code if the task's values can't be read; 0: the reader's own
  int32_t not_json;       // the code if the parameter file isn't JSON; 0: the parser's own
  int32_t no_mime_type;   // the code if the task has no MIME type
};

// Returns null if the service takes no uploads.
const MediaService* FindMediaService(int32_t id);

}  // namespace oru
