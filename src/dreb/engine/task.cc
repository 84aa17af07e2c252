#include "dreb/engine/task.h"

#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"

namespace oru {
namespace {

// 0 when a value is none that its field can have.
KroDrebTaskParam ReadWord(StoredValues& values) {
  const auto type = values.Get<KroDrebTaskType>(key::kType);
  const auto sub_type = values.Get<KroDrebTaskSubType>(key::kSubType, KRO_DREB_TASK_SUB_TYPE_NONE);
  const auto run_state = values.Get<KroDrebTaskRunState>(key::kRunState, 0);
  const int32_t extension =
      type == KRO_DREB_TASK_TYPE_UPLOAD ? values.Get<int32_t>(key::kUploadService, 0) : 0;
  auto state = values.Get<KroDrebTaskState>(key::kState, KRO_DREB_TASK_STATE_WAITING);
  if (state == KRO_DREB_TASK_STATE_RUNNING) state = KRO_DREB_TASK_STATE_WAITING;

  if (type < KRO_DREB_TASK_TYPE_DOWNLOAD || type > KRO_DREB_TASK_TYPE_FENNOX ||
      !TaskWord::SubType::Holds(sub_type) || !TaskWord::State::Holds(state) ||
      !TaskWord::RunState::Holds(run_state) || !TaskWord::Extension::Holds(extension)) {
    return 0;
  }
  return TaskWord::Type::Bits(type) | TaskWord::SubType::Bits(sub_type) |
         TaskWord::State::Bits(state) | TaskWord::RunState::Bits(run_state) |
         TaskWord::Extension::Bits(extension);
}

KroDrebTaskProgress ReadProgress(StoredValues& values) {
  const auto index = values.Get<uint32_t>(key::kCurrentItem, 0);
  return {.word = 0,
          .error = values.Get<int32_t>(key::kError, 0),
          .item_length = values.Get<uint64_t>(key::OfItem(key::kItemLength, index), 0),
          .item_transferred = values.Get<uint64_t>(key::OfItem(key::kItemTransferred, index), 0),
          .total_length = values.Get<uint64_t>(key::kTotalLength, 0),
          .total_transferred = values.Get<uint64_t>(key::kTotalTransferred, 0),
          .item_index = index,
          .item_count = values.Get<uint32_t>(key::kItemCount, 0),
          .item_rest_seconds = KRO_DREB_REST_SECONDS_UNKNOWN,
          .total_rest_seconds = KRO_DREB_REST_SECONDS_UNKNOWN};
}

}  // namespace

int32_t OruTask::Restore(KroDrebTaskId id, std::shared_ptr<OruTask>* task) {
  StoredValues values(id);
  Stored stored = {id, ReadWord(values), ReadProgress(values), {}};
  stored.content_id.Assign(values.Get<orustring>(key::kContentId, ""));
  if (values.result() < 0) return values.result();
  if (stored.word == 0) return kBadArgument;
  *task = MakeShared<OruTask>(stored);
  return 0;
}

OruTask::OruTask(const Stored& stored)
    : id_(stored.id),
      content_id_(stored.content_id),
      word_(stored.word),
      progress_(stored.progress) {}

KroDrebTaskParam OruTask::getParam() const {
  base::Lock hold(status_mutex_);
  return word_ | TaskWord::Failed::Bits(progress_.error < 0);
}

void OruTask::getProgress(KroDrebTaskProgress& progress) const {
  base::Lock hold(status_mutex_);
  progress = progress_;
  progress.word = ProgressWord::State::Bits(TaskWord::State::Of(word_)) |
                  ProgressWord::RunState::Bits(TaskWord::RunState::Of(word_));
}

}  // namespace oru
