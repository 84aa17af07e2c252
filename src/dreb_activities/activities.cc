#include "dreb_activities/activities.h"

#include <initializer_list>

#include "dreb/engine/task_fennox.h"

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
    // By sub type.
};

constexpr std::initializer_list<Row> kUploads = {
    // Save data; media by service.
};

constexpr std::initializer_list<Row> kPlayWhileInstalling = {
    // By OruFennoxType.
};

std::initializer_list<Row> RowsOf(KroDrebTaskType type) {
  if (type == KRO_DREB_TASK_TYPE_DOWNLOAD) return kDownloads;
  return type == KRO_DREB_TASK_TYPE_UPLOAD ? kUploads : kPlayWhileInstalling;
}

}  // namespace

std::unique_ptr<OruAct> CreateActivity(OruTask& task) {
  for (const Row& row : RowsOf(task.getType())) {
    if (row.variant == task.getVariant()) return std::unique_ptr<OruAct>(row.make(task));
  }
  return nullptr;
}

}  // namespace oru
