#include <algorithm>
#include <span>

#include "dreb/fennox/fennox_ut.h"

namespace oru {
namespace {

class ChunkTransfer {
 public:
  ChunkTransfer(const OruCancel& cancel, uint8_t* block, IOruFennoxContext& context,
                OruTaskProgressEx& progress, IOruTaskProgressListener& listener)
      : cancel_(cancel),
        block_(block),
        context_(context),
        progress_(progress),
        listener_(listener) {}

  int32_t Run(uint16_t chunk_id) {
    if (cancel_.IsCanceled()) return Stop(kCanceled);
    OruFennoxMChunkList mchunks, inner_mchunks;
    int32_t result = context_.GetMicroChunkList(chunk_id, mchunks);
    if (result >= 0) result = context_.GetInnerMicroChunkList(chunk_id, inner_mchunks);
    for (const OruFennoxMchunk& mchunk : mchunks) {
      if (result >= 0) result = TransferRange(mchunk.offset, mchunk.length);
    }
    if (result >= 0) result = context_.Flush();
    // A flush during the transfer may have failed. In that case, some blocks are treated as missing
    // again.
    if (result >= 0 && !std::ranges::all_of(mchunks, [this](const OruFennoxMchunk& mchunk) {
          return context_.IsBlockInstalled(mchunk.offset, mchunk.length);
        })) {
      result = kBlockMissing;
    }
    if (result >= 0) {
      result = context_.SetDone(chunk_id, ORU_FENNOX_LOCUS_LOCAL_FAST, mchunks, inner_mchunks);
    }
    return std::min(result, 0);
  }

 private:
  int32_t Stop(int32_t reason) {
    context_.Flush();
    return reason;
  }

  int32_t Pause() {
    if (const int32_t error = context_.TrySuspend(); error < 0) return Stop(error);
    return cancel_.IsCanceled() ? Stop(kCanceled) : 0;
  }

  int32_t TransferRange(uint64_t start, uint64_t length) {
    if (start % kFennoxBlockSize != 0 || length % kFennoxBlockSize != 0) return kBadData;
    if (length == 0 || context_.IsBlockInstalled(start, length)) return 0;
    if (const int32_t error = Pause(); error < 0) return error;
    if (start + length > context_.GetPackageSize()) return kBadArgument;
    bool follows = false;  // the block before this one was transferred
    for (uint64_t offset = start; offset < start + length; offset += kFennoxBlockSize) {
      const bool missing = !context_.IsBlockInstalled(offset, kFennoxBlockSize);
      // Only missing blocks cost a pause. Otherwise a short run would spend all its time on blocks
      // that earlier runs have fetched.
      if (missing) {
        int32_t result = Pause();
        if (result >= 0) result = TransferBlock(offset, follows);
        if (result < 0) return result;
      }
      follows = missing;
    }
    return 0;
  }

  int32_t TransferBlock(uint64_t offset, bool follows) {
    context_.ApplySpeed();
    OruReader& reader = context_.GetReader();
    IOruOutputStream& writer = context_.GetWriter();
    uint64_t count = 0;
    int32_t result = follows ? reader.read(block_, kFennoxBlockSize, &count)
                             : reader.readOffset(block_, kFennoxBlockSize, offset, &count);
    if (result >= 0 && count != kFennoxBlockSize) result = kShortBlock;
    if (result >= 0 && !follows) result = writer.SeekSet(offset);
    if (result >= 0) result = writer.Write(block_, kFennoxBlockSize);
    if (result >= 0) result = context_.EnableBlock(offset, kFennoxBlockSize);
    if (result < 0) return result;
    progress_.transferred += kFennoxBlockSize;
    progress_.total_transferred += kFennoxBlockSize;
    listener_.TransferProgressed(progress_);
    return 0;
  }

  const OruCancel& cancel_;
  uint8_t* const block_;
  IOruFennoxContext& context_;
  OruTaskProgressEx& progress_;
  IOruTaskProgressListener& listener_;
};

struct Item {
  IOruFennoxContext& context;
  OruTaskProgressEx progress = {};
};

int32_t Measure(const OruFennox& engine, std::span<Item> items) {
  OruTaskProgressEx all = {.item_count = static_cast<uint32_t>(items.size())};
  for (auto& [context, progress] : items) {
    const int32_t result = context.ReflectProgress(engine, progress.transferred, progress.length);
    if (result < 0) return result;
    all.total_length += progress.length;
    all.total_transferred += progress.transferred;
  }
  for (auto& [context, progress] : items) {
    all.length = progress.length;
    all.transferred = progress.transferred;
    progress = all;
    ++all.item_index;
  }
  return 0;
}

int32_t TransferAll(OruFennox& engine, const OruCancel& cancel, std::span<Item> items,
                    IOruTaskProgressListener& listener) {
  if (const int32_t error = Measure(engine, items); error < 0) return error;
  for (const Item& item : items) listener.TransferStarted(item.progress);
  OruBuffer block;
  for (KroFennoxToDo entry; engine.PeekToDo(entry);) {
    for (auto& [context, progress] : items) {
      const int32_t result =
          OruFennoxUT::TransferChunk(entry, cancel, block, context, progress, listener);
      if (result < 0) return result;
      for (Item& item : items) item.progress.total_transferred = progress.total_transferred;
    }
    if (const int32_t error = engine.setLocusValue(entry.chunk_id, entry.locus); error < 0)
      return error;
  }
  for (const Item& item : items) listener.TransferEnded(item.progress);
  return 0;
}

}  // namespace

int32_t OruFennoxUT::TransferChunk(const KroFennoxToDo& entry, const OruCancel& cancel,
                                   OruBuffer& buffer, IOruFennoxContext& context,
                                   OruTaskProgressEx& progress,
                                   IOruTaskProgressListener& listener) {
  if (buffer.size() < kFennoxBlockSize && buffer.resize(kFennoxBlockSize) < 0) return kNoMemory;
  return ChunkTransfer(cancel, buffer.data(), context, progress, listener).Run(entry.chunk_id);
}

int32_t OruFennoxUT::DoFennox(OruFennox& engine, const OruCancel& cancel,
                              IOruFennoxContext& context, IOruTaskProgressListener& listener) {
  Item items[] = {{context}};
  return TransferAll(engine, cancel, items, listener);
}

int32_t OruFennoxUT::DoFennox(OruFennox& engine, const OruCancel& cancel, IOruFennoxContext& first,
                              IOruFennoxContext& second, IOruTaskProgressListener& listener) {
  Item items[] = {{first}, {second}};
  return TransferAll(engine, cancel, items, listener);
}

}  // namespace oru
