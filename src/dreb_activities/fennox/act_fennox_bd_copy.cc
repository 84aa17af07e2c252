#include "dreb_activities/fennox/act_fennox_bd_copy.h"

#include <algorithm>

#include "dreb/bdcopy/bd_copy.h"
#include "dreb/bdcopy/bd_copy_bitmap.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/task_path_util.h"
#include "dreb_activities/fennox/eta_calculator.h"
#include "platform/log.h"

namespace oru {
namespace {

constexpr uint64_t kCopyBytesPerSecond = 19'692'330;
constexpr uint32_t kPollMs = 1000;

void CancelCopyRequests() {
  OruBdCopy::GetInstance()->CancelRequest();
  OruBdCopy::GetInstance()->CancelPrioritizedRequest();
}

}  // namespace

int32_t OruActFennoxBdCopy::preProcess() {
  int32_t result = OruActFennoxBase::preProcess();
  if (result >= 0) result = getValue(key::kFennoxAppStatus, synced_);
  if (result >= 0) result = loadChunks(nullptr);
  if (result >= 0) result = restoreEngine();
  synced_.resize(std::max<size_t>(synced_.size(), resolver_.getChunkCount()));
  return result;
}

int32_t OruActFennoxBdCopy::restoreEngine() {
  uint64_t mask = 0;
  OruFennoxToDoList to_do;
  OruFennoxLocusList status;
  int32_t result = getValue(key::kFennoxLanguageMask, mask, UINT64_MAX);
  if (result >= 0) result = engine_.setLanguageMask(mask);
  if (result >= 0) result = getValue(key::kFennoxToDoList, to_do);
  if (result >= 0) result = engine_.setTodoList(to_do);
  if (result >= 0 && getValue(key::kFennoxEngineStatus, status) < 0) {
    result = OruFennoxUT::MergeChunkStatus(synced_, {}, status);
  }
  return result < 0 ? result : engine_.assignChunkStatus(status);
}

int32_t OruActFennoxBdCopy::mainProcess() {
  int32_t result = OruTaskPathUtil::GetInstalledAppPkgFilePathName(title_id_, package_path_);
  if (result >= 0) result = OruFennoxUT::LoadAppFennoxBitmap(title_id_, bitmap_, nullptr);
  if (result >= 0) result = setRunState(kTransferring);
  if (result < 0) return result;
  EtaCalculator calculator(engine_, resolver_, bitmap_, kCopyBytesPerSecond);
  result = serve(calculator);
  return result < 0 ? noRequeue(result) : kStopQuietly;
}

void OruActFennoxBdCopy::onWishesChanged() { CancelCopyRequests(); }

void OruActFennoxBdCopy::onInstallSpeedChanged(int32_t speed) {
  OruActFennoxBase::onInstallSpeedChanged(speed);
  if (speed == OruFennox::kSuspended) CancelCopyRequests();
}

int32_t OruActFennoxBdCopy::watch() {
  orustring path;
  if (const int32_t error = getValue(key::kItemBitmapPath, path); error < 0) return error;
  while (!completed_ && !condition_.Get().disc_ejected) {
    speed_handler_.TrySuspend();
    if (condition_.Get().canceled) {
      sync();
      return kCanceled;
    }
    if (const int32_t error = takeOverBlocks(path); error < 0) return error;
    OruUT::sleep(kPollMs);
  }
  sync();
  return 0;
}

int32_t OruActFennoxBdCopy::takeOverBlocks(const orustring& copy_bitmap_path) {
  OruFennoxBdCopyBitmap copied;
  int32_t result = copied.Open(copy_bitmap_path.c_str());
  if (result >= 0) result = bitmap_.MergeBitmapBlock(copied.block());
  for (const OruFennoxChunk& chunk : resolver_.getChunkList()) {
    if (result >= 0 && chunk.valid) result = markIfWhole(chunk.id);
  }
  completed_ = result >= 0 && copied.AreAllBitsOnes();
  return result;
}

int32_t OruActFennoxBdCopy::markIfWhole(uint16_t chunk_id) {
  if (engine_.getLocusValue(chunk_id) == ORU_FENNOX_LOCUS_LOCAL_FAST) return 0;
  OruFennoxMChunkList mchunks;
  if (const int32_t error = resolver_.getMchunkList(chunk_id, mchunks); error < 0) return error;
  const bool whole = std::ranges::all_of(mchunks, [this](const OruFennoxMchunk& mchunk) {
    const uint64_t blocks = (mchunk.length + kFennoxBlockSize - 1) / kFennoxBlockSize;
    return blocks == 0 || bitmap_.IsBlockEnabled(mchunk.offset, blocks * kFennoxBlockSize);
  });
  if (!whole) return 0;
  platform::Log("chunk[%4u] is ready.\n", chunk_id);
  synced_[chunk_id] = ORU_FENNOX_LOCUS_LOCAL_FAST;
  synced_changed_ = true;
  return engine_.setLocusValue(chunk_id, ORU_FENNOX_LOCUS_LOCAL_FAST);
}

// Saves the marked blocks and the complete chunks. If that fails, the only sign is that the last
// line is missing from the log.
void OruActFennoxBdCopy::sync() {
  const auto log = [this](const char* step) {
    platform::Log("Task %08x : BD Copy %s\n", task_.id(), step);
  };
  log("Sync");
  if (!bitmap_.IsModified()) return log("No Sync");
  // The package is opened only once in a run, so after a sync has failed, this run doesn't save any
  // more blocks. Blocks that were lost must not be marked as copied, because nobody would copy them
  // again.
  if (!package_.CanSeek() && package_.OpenLocalFile(package_path_.c_str()) < 0) return;
  if (enabler_.Flush() < 0) return;
  if (synced_changed_ && setValue(key::kFennoxAppStatus, synced_) < 0) return;
  synced_changed_ = false;
  log("Sync OK");
}

}  // namespace oru
