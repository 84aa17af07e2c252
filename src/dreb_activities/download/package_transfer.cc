#include "dreb_activities/download/package_transfer.h"

#include <algorithm>
#include <cinttypes>

#include "dreb/base/param/param_transaction.h"
#include "dreb/base/ut.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/package/yn_resolver.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"
#include "dreb/task_types/task_path_util.h"
#include "dreb_activities/download/initial_chunks.h"
#include "dreb_activities/download/pkg_installer.h"
#include "platform/log.h"

namespace oru {

using key::OfItem;

int32_t PackageTransfer::Run() {
  int32_t result = LoadPlan();
  if (result >= 0) result = OpenOutput();
  if (result < 0) return result;
  PrintPosition();
  updater_.TransferStarted(sample_);
  bandwidth_.StartLog();
  if (const int32_t error = CopyInOrder(); error < 0) return error;
  if (IsChunkOrderDue()) return CopyInChunkOrder();
  PrintPosition();
  updater_.TransferEnded(sample_);
  platform::Log("Task %08x : averageRate : %d\n", task_.id(), ReportBandwidth());
  return 0;
}

int32_t PackageTransfer::LoadPlan() {
  StoredValues values(task_.id());
  path_ = values.Get<orustring>(OfItem(key::kItemDestination, item_));
  prepromoted_ = values.Get<bool>(OfItem(key::kItemPrepromoted, item_), false);
  prepromote_offset_ = values.Get<uint64_t>(OfItem(key::kItemPrepromoteOffset, item_), 0);
  sequential_only_ = values.Get<int32_t>(key::kSourceType) != KRO_DREB_DOWNLOAD_SOURCE_NETWORK ||
                     values.Get<bool>(key::kSequentialOnly, false);
  if (!sequential_only_) {
    chunk_order_offset_ = values.Get<uint64_t>(OfItem(key::kItemChunkOrderOffset, item_), 0);
  }
  return values.result();
}

int32_t PackageTransfer::OpenOutput() {
  orustring bitmap_path;
  int32_t result = writer_.OpenLocalFile(path_.c_str());
  if (result >= 0) result = OruTaskPathUtil::ChangeExtensionForFennoxBitmap(path_, bitmap_path);
  if (result >= 0) result = bitmap_.open(bitmap_path.c_str());
  if (result >= 0) result = bitmap_.GetPackageSize(sample_.length);
  if (result < 0) return result;
  sample_.total_length = sample_.length;
  SkipPresentBlocks();
  return 0;
}

void PackageTransfer::SkipPresentBlocks() {
  uint64_t& at = sample_.transferred;
  while (at < sample_.length && enabler_.IsEnabledBlock(at, kFennoxBlockSize)) {
    at += kFennoxBlockSize;
  }
  sample_.total_transferred = at;
}

// Copies the blocks in order, up to the package's end or to the offset from which chunks are
// fetched instead. After a failure, the destructor of `enabler_` saves the blocks that have
// arrived.
int32_t PackageTransfer::CopyInOrder() {
  OruBuffer block;
  if (block.resize(kFennoxBlockSize) < 0) return kNoMemory;
  while (true) {
    if (cancel_.IsCanceled()) return kCanceled;
    if (const int32_t error = PrepromoteIfDue(); error < 0) return error;
    if (sample_.transferred == sample_.length || IsChunkOrderDue()) return enabler_.Flush();
    if (const int32_t error = CopyBlock(block); error < 0) return error;
    SkipPresentBlocks();
    if (updater_.IsOverThreshold(sample_)) {
      if (const int32_t error = enabler_.Flush(); error < 0) return error;
      PrintPosition();
    }
    updater_.TransferProgressed(sample_);
    bandwidth_.TransferLog(kFennoxBlockSize);
  }
}

int32_t PackageTransfer::CopyBlock(OruBuffer& block) {
  const uint64_t offset = sample_.transferred;
  uint64_t count = 0;
  int32_t result = reader_.readOffset(block, offset, &count);
  if (result >= 0 && count != block.size()) result = kSourceEndedEarly;
  if (result >= 0) result = writer_.SeekSet(offset);
  if (result >= 0) result = writer_.Write(block.data(), count);
  return result < 0 ? result : enabler_.EnableBlock(offset, count);
}

// Informs the installer about the package when enough of it has arrived. Tries only once in a run,
// because each attempt needs a sync and a commit.
int32_t PackageTransfer::PrepromoteIfDue() {
  if (prepromote_offset_ == 0 || sample_.transferred < prepromote_offset_) return 0;
  if (prepromoted_ || installer_asked_) return 0;
  installer_asked_ = true;
  if (const int32_t error = enabler_.Flush(); error < 0) return error;
  OruUT::waitForSystemReady(&cancel_);
  const int32_t result = OruPkgInstaller::Prepromote(path_.c_str());
  if (result < 0) return result == kNotSupported ? 0 : result;
  prepromoted_ = true;
  return OruParamTransaction::set(task_.id(), OfItem(key::kItemPrepromoted, item_), true);
}

bool PackageTransfer::IsChunkOrderDue() const {
  return chunk_order_offset_ != 0 && sample_.transferred >= chunk_order_offset_ &&
         (prepromote_offset_ == 0 || prepromoted_);
}

int32_t PackageTransfer::CopyInChunkOrder() {
  OruFennoxChunkResolver resolver;
  OruPkgInformation info;
  int32_t result = OruFennoxUT::LoadPackage(path_, info, resolver, &cancel_);
  if (result < 0) return result;
  uint64_t before = 0, after = 0;
  bitmap_.GetBits(before);
  result = InitialChunks(task_.id(), reader_, writer_, resolver, bitmap_, updater_).Fetch(cancel_);
  if (result < 0) return result;
  bitmap_.GetBits(after);
  if (const uint64_t size = (after - before) * kFennoxBlockSize; size > 0) {
    bandwidth_.TransferLog(size);
    platform::Log("Task %08x : averageRate : %d size : %" PRIu64 "\n", task_.id(),
                  ReportBandwidth(), size);
  }
  return 0;
}

void PackageTransfer::PrintPosition() const {
  if (!sequential_only_) return;
  platform::Log("Task %08x : transferPkg (0x%016" PRIx64 "/0x%016" PRIx64 ")\n", task_.id(),
                sample_.transferred, sample_.length);
}

int32_t PackageTransfer::ReportBandwidth() {
  bandwidth_.EndLog();
  const int32_t rate = bandwidth_.GetKbps();
  OruSystemLogger::ReportBandwidthDownloadData(rate, task_.getSubType());
  return rate;
}

}  // namespace oru
