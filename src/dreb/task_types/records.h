// The numbers and records of the transfer engine's interface. Records are never stored.
#pragma once

#include <cstdint>

using KroDrebTaskId = int32_t;
constexpr KroDrebTaskId KRO_DREB_INVALID_TASK_ID = -1;

constexpr uint32_t KRO_DREB_MAX_ITEMS = 32;           // in one task
constexpr uint32_t KRO_DREB_MAX_QUERY_RESULTS = 128;  // for one query

enum KroDrebTaskType : int32_t {
  KRO_DREB_TASK_TYPE_DOWNLOAD = 1,
  KRO_DREB_TASK_TYPE_UPLOAD = 2,
  KRO_DREB_TASK_TYPE_FENNOX = 3,  // play while installing
};

enum KroDrebTaskSubType : int32_t {
  KRO_DREB_TASK_SUB_TYPE_NONE = 0,  // in a query: every sub type
  KRO_DREB_TASK_SUB_TYPE_MEDIA_1 = 1,
  KRO_DREB_TASK_SUB_TYPE_MEDIA_3 = 3,
  KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE = 5,
  KRO_DREB_TASK_SUB_TYPE_GAME = 6,
  KRO_DREB_TASK_SUB_TYPE_ADD_ON = 7,
  KRO_DREB_TASK_SUB_TYPE_PATCH = 8,
  KRO_DREB_TASK_SUB_TYPE_SAVE_DATA = 10,
  KRO_DREB_TASK_SUB_TYPE_CRASH_REPORT = 11,
  KRO_DREB_TASK_SUB_TYPE_AUTOMATIC = 12,  // until the package's header shows the sub type
  KRO_DREB_TASK_SUB_TYPE_COUNT = 13,
};

enum KroDrebTaskState : int32_t {
  KRO_DREB_TASK_STATE_STOPPED = 0,
  KRO_DREB_TASK_STATE_WAITING = 1,
  KRO_DREB_TASK_STATE_RUNNING = 2,
  KRO_DREB_TASK_STATE_FINISHED = 3,
};

// The stage that a task has reached, from 0 to 7. What each value means depends on the activity.
using KroDrebTaskRunState = int32_t;

enum KroDrebDownloadSourceType : int32_t {
  KRO_DREB_DOWNLOAD_SOURCE_NETWORK = 0,
  KRO_DREB_DOWNLOAD_SOURCE_DISC = 1,
  KRO_DREB_DOWNLOAD_SOURCE_USB = 2,
};

enum KroDrebUploadService : int32_t {
  KRO_DREB_UPLOAD_SERVICE_NONE = 0,
  KRO_DREB_UPLOAD_SERVICE_FACEBOOK = 1,
  KRO_DREB_UPLOAD_SERVICE_YOUTUBE = 2,
  KRO_DREB_UPLOAD_SERVICE_TWITTER = 3,
  KRO_DREB_UPLOAD_SERVICE_COUNT = 4,
};

enum KroDrebGameBootType : int32_t {
  KRO_DREB_GAME_BOOT_FROM_DISK = 0,
  KRO_DREB_GAME_BOOT_FROM_DISC = 1,
};

enum KroDrebTaskSortOrder : int32_t {
  KRO_DREB_TASK_SORT_ASCENDING = 0,  // by id
  KRO_DREB_TASK_SORT_DESCENDING = 1,
};

// There are no filters: a query lists all tasks, whatever this is.
enum KroDrebTaskFilter : int32_t { KRO_DREB_TASK_FILTER_NONE = 0 };

enum KroDrebTaskInfoValueId : int32_t {
  KRO_DREB_VALUE_ITEM_COUNT = 3,         // integer
  KRO_DREB_VALUE_FORCED = 7,             // integer, 0 or 1
  KRO_DREB_VALUE_PATCH_VERSION = 8,      // text
  KRO_DREB_VALUE_SOURCE_TYPE = 9,        // integer
  KRO_DREB_VALUE_ITEM_URL = 10,          // text, with an item's index
  KRO_DREB_VALUE_ITEM_SAVE_PATH = 11,    // text, with an item's index
  KRO_DREB_VALUE_ITEM_SIZE = 12,         // integer, with an item's index
  KRO_DREB_VALUE_ITEM_VERSION = 13,      // integer, with an item's index
  KRO_DREB_VALUE_ITEM_SDK_VERSION = 14,  // integer, with an item's index
};

// The task word: type, state and more in 32 bits. task_word.h reads its fields.
using KroDrebTaskParam = uint32_t;
// The progress word: state and run state in 32 bits. task_word.h reads its fields.
using KroDrebProgressWord = uint32_t;

struct KroDrebInitParam {
  uint8_t reserved[8];
};

struct KroDrebQueryTaskResult {
  KroDrebTaskId task_id;
  KroDrebTaskParam param;
};

struct KroDrebDownloadTaskInfo {
  char title[256];      // terminated
  char icon_path[256];  // terminated
  uint64_t notification_tick;
};

constexpr uint32_t KRO_DREB_REST_SECONDS_UNKNOWN = UINT32_MAX;

struct KroDrebTaskProgress {
  KroDrebProgressWord word;
  int32_t error;
  uint64_t item_length;
  uint64_t item_transferred;
  uint64_t total_length;
  uint64_t total_transferred;
  uint32_t item_index;
  uint32_t item_count;
  uint32_t item_rest_seconds;
  uint32_t total_rest_seconds;
};

struct KroDrebDownloadItemParam {
  const char* url;
  const char* save_path;
  uint64_t size;
  uint32_t version;
  uint32_t sdk_version;
};

constexpr uint32_t KRO_DREB_DOWNLOAD_OPTION_LOCAL_SOURCE = 2;
constexpr uint32_t KRO_DREB_DOWNLOAD_OPTION_FORCED = 8;

// Describes the download of a system update.
struct KroDrebDownloadVogParam {
  KroDrebTaskSubType sub_type;
  KroDrebDownloadSourceType source_type;
  uint64_t total_size;
  const char* icon_path;
  const char* title;
  const KroDrebDownloadItemParam* items;
  uint32_t item_count;
  uint32_t options;
};

struct KroDrebDownloadPatchParam {
  KroDrebTaskSubType sub_type;
  KroDrebDownloadSourceType source_type;
  uint64_t total_size;
  const char* icon_url;
  const char* title;
  const KroDrebDownloadItemParam* items;
  uint32_t item_count;
  uint32_t reserved1;
  char current_version[6];  // such as "01.05"
  char downloadable_version[6];
  uint32_t reserved2;
  const char* content_id;
};
