#include "dreb_activities/activities.h"

#include <initializer_list>
#include <new>

#include "dreb/engine/tasks/task_fennox.h"
#include "dreb_activities/download/file_download.h"
#include "dreb_activities/download/package_kinds.h"
#include "dreb_activities/fennox/act_fennox.h"
#include "dreb_activities/fennox/act_fennox_bd_copy.h"
#include "dreb_activities/fennox/act_fennox_emu.h"
#include "dreb_activities/upload/act_up_savedata.h"
#include "dreb_activities/upload/act_up_storage.h"
#include "dreb_activities/upload/media_services.h"

namespace oru {
namespace {

struct Row {
  int32_t variant;
  OruAct* (*make)(OruTask&);
};

template <typename Activity, typename Task>
OruAct* Make(OruTask& task) {
  return new Activity(static_cast<Task&>(task));
}

constexpr std::initializer_list<Row> kDownloads = {
    {KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE, Make<OruActDlVog, OruTaskDownload>},
    {KRO_DREB_TASK_SUB_TYPE_GAME, Make<OruActDlPkgGame, OruTaskDownload>},
    {KRO_DREB_TASK_SUB_TYPE_ADD_ON, Make<OruActDlPkgGameAc, OruTaskDownload>},
    {KRO_DREB_TASK_SUB_TYPE_PATCH, Make<OruActDlPkgGamePatch, OruTaskDownload>},
    {KRO_DREB_TASK_SUB_TYPE_AUTOMATIC, Make<OruActDlPkgAuto, OruTaskDownload>},
};

constexpr std::initializer_list<Row> kPlayWhileInstalling = {
    {ORU_FENNOX_TYPE_DISC_COPY, Make<OruActFennoxBdCopy, OruTaskFennox>},
    {ORU_FENNOX_TYPE_NETWORK, Make<OruActFennox, OruTaskFennox>},
    {ORU_FENNOX_TYPE_EMULATION, Make<OruActFennoxEmu, OruTaskFennox>},
    {ORU_FENNOX_TYPE_LOCAL, Make<OruActFennox, OruTaskFennox>},
};

std::unique_ptr<OruAct> Made(OruAct* activity) {
  if (activity == nullptr) throw std::bad_alloc();
  return std::unique_ptr<OruAct>(activity);
}

std::unique_ptr<OruAct> CreateUpload(OruTask& task) {
  if (task.getSubType() == KRO_DREB_TASK_SUB_TYPE_SAVE_DATA) {
    return Made(new OruActUpSavedata(task));
  }
  const MediaService* const service = FindMediaService(task.getVariant());
  return service != nullptr ? Made(new OruActUpStorage(task, *service)) : nullptr;
}

}  // namespace

std::unique_ptr<OruAct> CreateActivity(OruTask& task) {
  if (task.getType() == KRO_DREB_TASK_TYPE_UPLOAD) return CreateUpload(task);
  const bool download = task.getType() == KRO_DREB_TASK_TYPE_DOWNLOAD;
  for (const Row& row : download ? kDownloads : kPlayWhileInstalling) {
    if (row.variant == task.getVariant()) return Made(row.make(task));
  }
  return nullptr;
}

}  // namespace oru
