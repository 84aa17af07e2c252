#include "dreb_activities/fennox/act_fennox.h"

#include <algorithm>
#include <utility>

#include "dreb/base/file/file_ut.h"
#include "dreb/base/http/net_check.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"
#include "platform/log.h"

namespace oru {
namespace {

constexpr int32_t kMostFailures = 5;
constexpr int32_t kNetworkWaitS = 60;
constexpr uint32_t kItemCount = 2;  // the game and its patch, although no patch is fetched here

}  // namespace

int32_t OruActFennox::preProcess() {
  fennox_task_.AddTaskFennoxListener(this);
  condition_.SetIf(&RunFlags::suspended, [this] {
    bool suspended = false;
    return getValue(key::kFennoxSuspended, suspended) >= 0 && suspended;
  });
  return OruActFennoxBase::preProcess();
}

void OruActFennox::postProcess() {
  fennox_task_.RemoveTaskFennoxListener(this);
  OruActFennoxBase::postProcess();
}

void OruActFennox::onWishesChanged() { condition_.Set(&RunFlags::modified, true); }

int32_t OruActFennox::mainProcess() {
  orustring manifest;
  int32_t result = setRunState(kTransferring);
  if (result >= 0) result = readParameters(manifest);
  if (result < 0) return result;
  if (OruFileUT::IsFileGone(destination_.c_str())) {
    task_.SetAutoDelete(true);
    return noRequeue(kBadData);
  }
  if (result = loadChunks(&cancel_); result < 0) return result;
  if (result = restoreToDoList(); result < 0) return result;
  result = noRequeue(OruFennoxUT::LoadAppFennoxBitmap(title_id_, bitmap_, &cancel_));
  if (result >= 0) result = getValue(key::kFennoxAppStatus, synced_);
  if (result >= 0) result = reader_.SetHfsManifest(manifest);
  if (result >= 0) result = reader_.SetTaskItem(task_.id(), 0);
  if (result < 0) return result;
  synced_.resize(std::max<size_t>(synced_.size(), resolver_.getChunkCount()));
  result = noRequeue(serve(calculator_));
  return result < 0 ? result : kStopQuietly;
}

// This is a separate function because this thread can't store anything while `values` exists.
int32_t OruActFennox::readParameters(orustring& manifest) {
  StoredValues values(task_.id());
  type_ = values.Get<OruFennoxType>(key::kFennoxType);
  values.Get<uint32_t>(key::kItemCount);
  manifest = values.Get<orustring>(key::kItemManifest);
  destination_ = values.Get<orustring>(key::kItemDestination);
  source_ = values.Get<orustring>(key::kItemSource);
  return values.result();
}

// Restores the fennox engine from the task's stored parameters. A missing list is created again.
// The run continues without a value that the engine refuses, but fails if a value can't be read:
// without its to-do list, it would end as if nothing were left to fetch.
int32_t OruActFennox::restoreToDoList() {
  uint64_t mask = 0;
  OruFennoxToDoList to_do;
  OruFennoxLocusList status;
  if (const int32_t error = getValue(key::kFennoxLanguageMask, mask, 0); error < 0) return error;
  int32_t result = getValue(key::kFennoxToDoList, to_do);
  if (result == kParamNotFound) result = storeScenario(to_do);
  if (result >= 0) result = getValue(key::kFennoxEngineStatus, status);
  if (result == kParamNotFound) {
    status.assign(engine_.getChunkCount(), ORU_FENNOX_LOCUS_NOT_DOWNLOADED);
    setValue(key::kFennoxEngineStatus, status);
  } else if (result < 0) {
    return result;
  }
  engine_.setLanguageMask(mask | fennox_task_.getAppendedLanguageMask());
  engine_.assignChunkStatus(status);
  engine_.setTodoList(to_do);
  return 0;
}

int32_t OruActFennox::storeScenario(OruFennoxToDoList& list) {
  orustring label;
  uint16_t id = 0;
  if (const int32_t error = getValue(key::kFennoxScenario, label, ""); error < 0) return error;
  if (OruFennoxUT::GetScenarioId(label, resolver_, id) >= 0 &&
      resolver_.getScenario(list, id) >= 0) {
    setValue(key::kFennoxToDoList, list);
  }
  return 0;
}

int32_t OruActFennox::watch() {
  int32_t result = progress_ ? 0 : startProgress();
  if (result >= 0) result = runPass();
  if (result < 0) query_.clear();
  if (result < 0 || !condition_.Get().canceled) progress_.reset();
  return result;
}

int32_t OruActFennox::startProgress() {
  if (const int32_t error = measure(); error < 0) return error;
  calculator_.TransferStarted(*progress_);
  // The query needs a lookup, which would only delay a run that has nothing to fetch.
  if (KroFennoxToDo next; query_.empty() && engine_.PeekToDo(next)) getCdnQuery(source_, query_);
  return reader_.setQueryParam(query_);
}

int32_t OruActFennox::measure() {
  uint64_t done = 0, total = 0;
  const int32_t result = context_.ReflectProgress(engine_, done, total);
  if (result >= 0) progress_ = OruTaskProgressEx{total, done, total, done, 0, kItemCount};
  return result;
}

int32_t OruActFennox::runPass() {
  for (Failures failures;;) {
    const RunFlags flags = condition_.Wait(platform::kNever, [](RunFlags now) {
      return !now.suspended || now.canceled || now.modified;
    });
    if (flags.canceled || flags.modified) return 0;
    if (flags.game_running) failures.in_a_row = 0;
    if (failures.in_a_row == kMostFailures) return failures.last;
    KroFennoxToDo entry;
    if (!engine_.PeekToDo(entry)) return 0;
    // The next attempt finds no package, and marks the task for deletion.
    if (OruFileUT::IsFileGone(destination_.c_str())) return kRunAnew;
    if (type_ != ORU_FENNOX_TYPE_NETWORK) {
      condition_.Wait(platform::After(kPause), [](RunFlags now) { return now.Interrupted(); });
    } else if (const int32_t error = fetch(entry, failures); error < 0) {
      return error;
    }
  }
}

// Tries once to fetch a chunk. If the transfer fails, returns 0, and counts the failure in
// `failures` unless the game is running.
int32_t OruActFennox::fetch(const KroFennoxToDo& entry, Failures& failures) {
  int32_t result = 0;
  if (synced_[entry.chunk_id] != ORU_FENNOX_LOCUS_LOCAL_FAST) {
    if (const int32_t error = package_.OpenLocalFile(destination_.c_str()); error < 0) return error;
    bool brought_blocks = false;
    result = transferMissing(entry, brought_blocks);
    if (brought_blocks) failures.in_a_row = 0;
    // The transfer was interrupted. runPass checks why, and waits if the task is suspended.
    if (result == kRunAnew || result == kCanceled) return 0;
  }
  if (result >= 0) {
    failures.in_a_row = 0;
    result = engine_.setLocusValue(entry.chunk_id, ORU_FENNOX_LOCUS_LOCAL_FAST);
    if (result >= 0) {
      platform::Log("chunk[%4u] is ready. (network: %08x)\n", entry.chunk_id, task_.id());
    }
    return result;
  }
  failures.last = result;
  if (!condition_.Get().game_running) {
    platform::Log("chunk[%4u] failed 0x%x. (network/a: %08x) retry=%d\n", entry.chunk_id, result,
                  task_.id(), failures.in_a_row++);
    util::OruNetCheck::waitIpObtained(&cancel_, kNetworkWaitS);
  }
  condition_.Wait(platform::After(kPause),
                  [](RunFlags now) { return now.Interrupted() || !now.game_running; });
  return 0;
}

int32_t OruActFennox::transferMissing(const KroFennoxToDo& entry, bool& brought_blocks) {
  uint64_t before = 0, after = 0;
  bitmap_.GetBits(before);
  const int32_t result =
      OruFennoxUT::TransferChunk(entry, condition_, block_, context_, *progress_, calculator_);
  if (result >= 0) return result;
  // This saves the blocks that have arrived. If it fails, they are treated as missing again.
  context_.Flush();
  bitmap_.GetBits(after);
  brought_blocks = after > before;
  measure();
  return cancel_.IsCanceled() ? kCanceled : result;  // a cancel aborts the request
}

int32_t OruActFennox::FennoxContext::SetDone(uint16_t chunk_id, int8_t locus,
                                             const OruFennoxMChunkList&,
                                             const OruFennoxMChunkList&) {
  if (std::exchange(act_.synced_[chunk_id], locus) != locus) {
    act_.setValue(key::kFennoxAppStatus, act_.synced_);
  }
  return 0;
}

int32_t OruActFennox::FennoxContext::TrySuspend() {
  // The open file still accepts blocks after the game was deleted. If the game were installed again
  // meanwhile, this run would overwrite its new bitmap, and mark blocks that the new package lacks.
  if (OruFileUT::IsFileGone(act_.destination_.c_str())) return kRunAnew;
  return act_.condition_.Get().suspended ? kRunAnew : act_.speed_handler_.TrySuspend();
}

int32_t OruActFennox::FennoxContext::ApplySpeed() {
  const int32_t speed = GetSpeed();
  if (speed == OruFennox::kFull) reader_.SetFullSpeed();
  if (speed == OruFennox::kTrickle) reader_.SetDefaultSpeed();
  return 0;
}

int32_t OruActFennox::FennoxContext::GetSpeed() {
  int32_t speed = OruFennox::kTrickle;
  if (!act_.condition_.Get().game_suspended) act_.engine_.getInstallSpeed(speed);
  return speed;
}

}  // namespace oru
