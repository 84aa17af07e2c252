#include "dreb/engine/tasks/task.h"

#include "base/listeners.h"
#include "dreb/base/clock.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/engine/tasks/task_fennox.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"

namespace oru {
namespace {

constexpr KroDrebTaskRunState kLastRunState = 7;

// A running task is stored as waiting, because every run ends with the process.
KroDrebTaskState AsStored(KroDrebTaskState state) {
  return state == KRO_DREB_TASK_STATE_RUNNING ? KRO_DREB_TASK_STATE_WAITING : state;
}

// Makes the task word from the stored values. Returns 0, which is no valid task word, if one of
// them doesn't fit into its field.
KroDrebTaskParam ReadWord(StoredValues& values) {
  const auto type = values.Get<KroDrebTaskType>(key::kType);
  const auto sub_type = values.Get<KroDrebTaskSubType>(key::kSubType, KRO_DREB_TASK_SUB_TYPE_NONE);
  const auto run_state = values.Get<KroDrebTaskRunState>(key::kRunState, 0);
  const int32_t extension =
      type == KRO_DREB_TASK_TYPE_UPLOAD ? values.Get<int32_t>(key::kUploadService, 0) : 0;
  const auto state =
      AsStored(values.Get<KroDrebTaskState>(key::kState, KRO_DREB_TASK_STATE_WAITING));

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

std::shared_ptr<OruTask> MakeTask(const OruTask::Stored& stored, StoredValues& values) {
  switch (TaskWord::Type::Of(stored.word)) {
    case KRO_DREB_TASK_TYPE_DOWNLOAD:
      return MakeShared<OruTaskDownload>(stored);
    case KRO_DREB_TASK_TYPE_UPLOAD:
      return MakeShared<OruTaskUpload>(stored);
    case KRO_DREB_TASK_TYPE_FENNOX:
      return MakeShared<OruTaskFennox>(
          stored, values.Get<OruFennoxType>(key::kFennoxType, ORU_FENNOX_TYPE_NONE),
          values.Get<orustring>(key::kTitleId, ""));
  }
  return nullptr;
}

}  // namespace

int32_t OruTask::Restore(KroDrebTaskId id, std::shared_ptr<OruTask>* task) {
  StoredValues values(id);
  Stored stored = {
      id, ReadWord(values), ReadProgress(values), {}, values.Get<bool>(key::kAutoDelete, false)};
  stored.content_id.Assign(values.Get<orustring>(key::kContentId, ""));
  std::shared_ptr<OruTask> made = MakeTask(stored, values);
  if (values.result() < 0) return values.result();
  if (made == nullptr) return kBadArgument;
  *task = std::move(made);
  return 0;
}

OruTask::OruTask(const Stored& stored)
    : id_(stored.id),
      content_id_(stored.content_id),
      auto_delete_(stored.auto_delete),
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

void OruTask::transferStarted(const OruTaskProgressEx& sample) {
  ForgetRestTimes();
  base::Lock hold(status_mutex_);
  item_rest_.start(sample.length, sample.transferred, 0, OruUT::getTscFrequency());
  total_rest_.start(sample.total_length, sample.total_transferred, 0, OruUT::getTscFrequency());
  CopyCounts(sample);
}

void OruTask::transferProgressed(const OruTaskProgressEx& sample) {
  base::Lock hold(status_mutex_);
  if (item_rest_.run(sample.transferred)) progress_.item_rest_seconds = item_rest_.getRestSec();
  if (total_rest_.run(sample.total_transferred)) {
    progress_.total_rest_seconds = total_rest_.getRestSec();
  }
  CopyCounts(sample);
}

void OruTask::CopyCounts(const OruTaskProgressEx& sample) {
  progress_.item_length = sample.length;
  progress_.item_transferred = sample.transferred;
  progress_.total_length = sample.total_length;
  progress_.total_transferred = sample.total_transferred;
  progress_.item_index = sample.item_index;
  progress_.item_count = sample.item_count;
  if (sample.total_length != 0 && sample.total_transferred == sample.total_length) {
    progress_.item_rest_seconds = progress_.total_rest_seconds = 0;
  }
}

void OruTask::ForgetRestTimes() {
  base::Lock hold(status_mutex_);
  progress_.item_rest_seconds = progress_.total_rest_seconds = KRO_DREB_REST_SECONDS_UNKNOWN;
}

int32_t OruTask::setRunStatus(KroDrebTaskRunState run_state, KroDrebTaskRunState* before) {
  if (!TaskWord::RunState::Holds(run_state)) return kBadArgument;
  base::Lock hold(mutex_);
  int64_t stored = 0;
  if (const int32_t error = OruParamExtraction::get(id_, key::kRunState, stored); error < 0) {
    return error;
  }
  {
    OruParamTransaction values(id_);
    if (const int32_t error = values.open(); error < 0) return error;
    KroRtcTick now;
    if (run_state == kLastRunState && getSubType() == KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE &&
        OruRtc::getCurrentTick(&now) == 0) {
      values.set(key::kLastRunStateTick, now);
    }
    values.set(key::kRunState, run_state);
    if (const int32_t error = values.commit(); error < 0) return error;
  }
  if (before != nullptr) *before = static_cast<KroDrebTaskRunState>(stored);
  SetField<TaskWord::RunState>(run_state);
  Tell(&IOruTaskListener::TaskRunStateChanged);
  return 0;
}

int32_t OruTask::setSubType(KroDrebTaskSubType sub_type) {
  if (!TaskWord::SubType::Holds(sub_type)) return kBadArgument;
  base::Lock hold(mutex_);
  const int32_t result = OruParamTransaction::set(id_, key::kSubType, sub_type);
  if (result == 0) SetField<TaskWord::SubType>(sub_type);
  return result;
}

int32_t OruTask::SetAutoDelete(bool auto_delete) {
  base::Lock hold(mutex_);
  const int32_t result = OruParamTransaction::set(id_, key::kAutoDelete, auto_delete);
  if (result == 0) auto_delete_ = auto_delete;
  return result;
}

// The state changes even if it can't be stored: a full disk must not keep a task running.
int32_t OruTask::SetState(Outcome outcome) {
  KroDrebTaskProgress progress;
  getProgress(progress);
  int32_t result = 0;
  if (AsStored(outcome.state) != AsStored(getState()) || outcome.error != progress.error) {
    OruParamTransaction values(id_);
    result = values.open();
    values.set(key::kState, AsStored(outcome.state));
    values.set(key::kError, outcome.error);
    if (result == 0) result = values.commit();
  }
  base::Lock hold(status_mutex_);
  TaskWord::State::Set(&word_, outcome.state);
  progress_.error = outcome.error;
  return result;
}

void OruTask::AddListener(IOruTaskListener* listener) {
  base::Lock hold(mutex_);
  listeners_.insert(listener);
  if (canceled_ || interrupted_) listener->TaskCancelled(*this);
}

void OruTask::RemoveListener(IOruTaskListener* listener) {
  base::Lock hold(mutex_);
  listeners_.erase(listener);
}

void OruTask::Tell(void (IOruTaskListener::*notice)(const OruTask&)) {
  base::TellEach(listeners_, notice, *this);
}

}  // namespace oru
