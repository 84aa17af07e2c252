#include "dreb_activities/download/file_download.h"

#include <algorithm>
#include <cstdio>

#include "dreb/base/file/file_ut.h"
#include "dreb/base/http/http_url.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/base/ut.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/system_logger.h"
#include "dreb_activities/download/run_state.h"
#include "dreb_activities/download/source.h"
#include "platform/file.h"
#include "platform/log.h"
#include "system/kernel/error.h"
#include "system/kernel/file.h"

namespace oru {
namespace {

using key::OfItem;

constexpr uint64_t kBlockSize = 0x10000;
constexpr uint64_t kBytesPerSave = 0x100000;

}  // namespace

int32_t OruActDlBasic::createReader(std::shared_ptr<OruReader>& reader) {
  reader = MakeSourceReader(true, cancel_);
  return 0;
}

orustring OruActDlBasic::getDstUri(StoredValues& values, uint32_t item) {
  return values.Get<orustring>(OfItem(key::kItemDestination, item));
}

void OruActDlBasic::postProcess() {
  sources_.reset();
  reader_.reset();
}

int32_t OruActDlBasic::mainProcess() {
  const int32_t result = task_.getRunStatus() == download::kComplete ? 0 : transferFiles();
  return result < 0 ? result : setRunState(download::kComplete);
}

int32_t OruActDlBasic::transferFiles() {
  const KroDrebTaskRunState state = task_.getRunStatus();
  if (state != download::kNotStarted && state != download::kTransferring) return kBadData;
  const int32_t result = state == download::kNotStarted ? setRunState(download::kTransferring) : 0;
  return result < 0 ? result : noRequeue(transferItems());
}

int32_t OruActDlBasic::transferItems() {
  int32_t result = transferRest();
  if (result != kSourceChanged) return result;
  result = forgetProgress();
  return result < 0 ? result : transferRest();
}

int32_t OruActDlBasic::transferRest() {
  sources_.emplace(*reader_, "");
  int32_t result = loadProgress();
  if (result >= 0) result = sources_->SetTaskItem(task_.id(), 0, progress_.item_count);
  if (result < 0) return result;
  transferStarted(progress_);
  while (progress_.item_index < progress_.item_count) {
    if (cancel_.IsCanceled()) return kCanceled;
    if (const int32_t error = transferItem(); error < 0) return error;
    if (progress_.item_index + 1 == progress_.item_count) break;
    if (const int32_t error = enterNextItem(); error < 0) return error;
  }
  result = sources_->ConfirmVersions();
  // If the process is killed while the files get their final names, the transfer can't start again.
  // The next run therefore must not ask for the versions.
  return result < 0 ? result : setValue(OfItem(key::kItemValidators, 0), std::string_view());
}

// Called if the service has replaced an item with another version. Makes the transfer start again
// from the beginning.
int32_t OruActDlBasic::forgetProgress() {
  OruParamTransaction values(task_.id());
  if (const int32_t error = values.open(); error < 0) return error;
  values.set(key::kCurrentItem, uint32_t{0});
  values.set(key::kTotalTransferred, uint64_t{0});
  for (uint32_t item = 0; item < progress_.item_count; ++item) {
    values.set(OfItem(key::kItemTransferred, item), uint64_t{0});
    values.set(OfItem(key::kItemValidators, item), std::string_view());
  }
  return values.commit();
}

int32_t OruActDlBasic::loadProgress() {
  StoredValues values(task_.id());
  progress_.item_count = values.Get<uint32_t>(key::kItemCount);
  const uint32_t item = progress_.item_index = values.Get<uint32_t>(key::kCurrentItem);
  progress_.total_length = values.Get<uint64_t>(key::kTotalLength);
  progress_.length = values.Get<uint64_t>(OfItem(key::kItemLength, item));
  progress_.transferred = values.Get<uint64_t>(OfItem(key::kItemTransferred, item));
  progress_.total_transferred = progress_.transferred;
  for (uint32_t i = 0; i < progress_.item_count && values.result() == 0; ++i) {
    const auto length = values.Get<uint64_t>(OfItem(key::kItemLength, i));
    sources_->AddPiece(values.Get<orustring>(OfItem(key::kItemSource, i)), length);
    if (i < item) progress_.total_transferred += length;
  }
  return values.result();
}

int32_t OruActDlBasic::transferItem() {
  // The file may have its final name by now.
  if (progress_.length > 0 && progress_.transferred >= progress_.length) return 0;
  orustring source, destination;
  {
    StoredValues values(task_.id());
    source = values.Get<orustring>(OfItem(key::kItemSource, progress_.item_index));
    destination = getDstUri(values, progress_.item_index);
    if (values.result() < 0) return values.result();
  }
  // If all items are empty, nothing will be read, so this checks that the source is empty too.
  OruSourceIdentity empty = {.length = 0};
  int32_t result = progress_.total_length > 0 ? 0 : reader_->open(source.c_str(), 0, empty);
  OruFileEx file;
  if (result >= 0) result = file.Open(destination.c_str(), platform::kReadWrite);
  if (result >= 0 && file.SeekSet(progress_.transferred) < 0) result = kSeekFailed;
  return result < 0 ? result : copyBlocks(file, OruHttpUrl::IsWeb(source));
}

int32_t OruActDlBasic::copyBlocks(OruFileEx& file, bool network) {
  OruBuffer block;
  if (block.resize(kBlockSize) < 0) return kNoMemory;
  OruSystemLogger::Bandwidth bandwidth;
  bandwidth.StartLog();
  while (progress_.transferred < progress_.length) {
    const uint64_t saved = progress_.transferred;
    const int32_t result = copyUntilSave(file, block, bandwidth);
    // The progress is saved after a failure too, so that the next run continues from here.
    const int32_t error = progress_.transferred > saved ? saveProgress(file) : 0;
    if (result < 0 || error < 0) return result < 0 ? result : error;
  }
  bandwidth.EndLog();
  if (network) {
    OruSystemLogger::ReportBandwidthDownloadData(bandwidth.GetKbps(), task_.getSubType());
    platform::Log("averageRate : %d\n", bandwidth.GetKbps());
  }
  return 0;
}

int32_t OruActDlBasic::copyUntilSave(OruFileEx& file, OruBuffer& block,
                                     OruSystemLogger::Bandwidth& bandwidth) {
  const uint64_t saved = progress_.transferred;
  while (progress_.transferred < progress_.length &&
         progress_.transferred - saved <= kBytesPerSave) {
    if (cancel_.IsCanceled()) return kCanceled;
    const uint64_t wanted = std::min(kBlockSize, progress_.length - progress_.transferred);
    uint64_t count = 0, written = 0;
    const int32_t result =
        sources_->readOffset(block.data(), wanted, progress_.total_transferred, &count);
    if (result < 0) return result;
    if (file.Write(block.data(), count, &written) < 0 || written != count) return kWriteFailed;
    progress_.transferred += count;
    progress_.total_transferred += count;
    transferProgressed(progress_);
    bandwidth.TransferLog(count);
  }
  return 0;
}

int32_t OruActDlBasic::saveProgress(OruFileEx& file) {
  if (const int32_t error = file.Sync(); error < 0) return error;
  OruParamTransaction values(task_.id());
  if (const int32_t error = values.open(); error < 0) return error;
  values.set(OfItem(key::kItemTransferred, progress_.item_index), progress_.transferred);
  values.set(key::kTotalTransferred, progress_.total_transferred);
  return values.commit();
}

int32_t OruActDlBasic::enterNextItem() {
  const uint32_t next = progress_.item_index + 1;
  uint64_t length = 0;
  int32_t result = getValue(OfItem(key::kItemLength, next), length);
  if (result >= 0) result = setValue(key::kCurrentItem, next);
  if (result < 0) return result;
  progress_.item_index = next;
  progress_.length = length;
  progress_.transferred = 0;
  return 0;
}

int32_t OruActDlVog::createReader(std::shared_ptr<OruReader>& reader) {
  StoredValues values(task_.id());
  const auto type = values.Get<uint32_t>(key::kSourceType, KRO_DREB_DOWNLOAD_SOURCE_NETWORK);
  if (values.result() < 0) return values.result();
  if (type > KRO_DREB_DOWNLOAD_SOURCE_USB) return kNoMemory;
  reader = MakeSourceReader(type == KRO_DREB_DOWNLOAD_SOURCE_NETWORK, cancel_);
  return 0;
}

orustring OruActDlVog::getDstUri(StoredValues& values, uint32_t item) {
  const bool network = values.Get<int32_t>(key::kSourceType) == KRO_DREB_DOWNLOAD_SOURCE_NETWORK;
  return OruActDlBasic::getDstUri(values, item) + (network ? ".net.temp" : ".bd.temp");
}

int32_t OruActDlVog::mainProcess() {
  const KroDrebTaskRunState state = task_.getRunStatus();
  if (state == download::kHandedOver) return kStopQuietly;
  int32_t result = 0;
  if (state != download::kTransferred) {
    result = transferFiles();
    if (result >= 0) result = renameFiles();
  }
  if (result >= 0) result = setRunState(download::kTransferred);
  return result < 0 ? result : kStopQuietly;
}

int32_t OruActDlVog::renameFiles() {
  uint32_t count = 0;
  int32_t result = getValue(key::kItemCount, count);
  for (uint32_t item = 0; item < count && result >= 0; ++item) result = renameItem(item);
  return result;
}

int32_t OruActDlVog::renameItem(uint32_t item) {
  orustring temporary, path;
  {
    StoredValues values(task_.id());
    temporary = getDstUri(values, item);
    path = OruActDlBasic::getDstUri(values, item);
    if (values.result() < 0) return values.result();
  }
  if (!OruFileUT::IsFileExists(path.c_str()) || OruFileUT::IsFileExists(temporary.c_str())) {
    const int32_t error = kroKernelRename(temporary.c_str(), path.c_str());
    // A file that no longer exists won't come back, so the task doesn't wait for it.
    if (error == kroKernelError(platform::kNoEntry)) return noRequeue(error);
    if (error < 0) return error;
  }
  // The next run state means that the files have their final names, so the names must be on the
  // disk before that state is stored.
  return OruFileUT::SyncDirectory(OruUT::getDirName(path.c_str()).c_str());
}

}  // namespace oru
