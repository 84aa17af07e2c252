// The interface through which the transfer loop (fennox_ut.h) uses an activity's source,
// destination and bitmap. Results are 0 or negative.
#pragma once

#include <cstdint>

#include "dreb/base/file/output_stream.h"
#include "dreb/base/reader.h"
#include "dreb/base/ut.h"
#include "dreb/fennox/bitmap.h"
#include "dreb/fennox/chunk_resolver.h"
#include "dreb/fennox/fennox.h"

namespace oru {

class IOruFennoxContext {
 public:
  virtual ~IOruFennoxContext() = default;

  virtual OruReader& GetReader() const = 0;
  virtual IOruOutputStream& GetWriter() const = 0;
  // Calculates the total size of the chunks on the fennox engine's to-do list, and how much of it
  // is installed.
  virtual int32_t ReflectProgress(const OruFennox& engine, uint64_t& installed,
                                  uint64_t& total) const = 0;
  // Called when all blocks of a chunk are written and flushed.
  virtual int32_t SetDone(uint16_t chunk_id, int8_t locus, const OruFennoxMChunkList& mchunks,
                          const OruFennoxMChunkList& inner_mchunks) = 0;
  virtual int32_t GetMicroChunkList(uint16_t chunk_id, OruFennoxMChunkList& list) const = 0;
  virtual int32_t GetInnerMicroChunkList(uint16_t chunk_id, OruFennoxMChunkList& list) const = 0;
  // Nothing beyond this size is read or written.
  virtual uint64_t GetPackageSize() const = 0;
  virtual bool IsBlockInstalled(uint64_t offset, uint64_t length) const = 0;
  virtual int32_t EnableBlock(uint64_t offset, uint64_t length) = 0;
  // Makes sure that the enabled blocks survive a power cut.
  virtual int32_t Flush() = 0;
  // Called before each missing block, and before a micro-chunk that has any. It may wait. A failure
  // stops the transfer.
  virtual int32_t TrySuspend() = 0;
  // Called before each block is read. Sets the reader to the speed that the game has asked for.
  virtual int32_t ApplySpeed() = 0;
  virtual int32_t GetSpeed() = 0;
};

// What the activities' contexts have in common: one package with its table and its bitmap. The
// package is transferred at full speed. The destructor commits the bitmap.
class OruFennoxPackageContext : public IOruFennoxContext {
 public:
  // The arguments have to outlive the context.
  OruFennoxPackageContext(OruReader& reader, IOruOutputStream& writer,
                          const OruFennoxChunkResolver& resolver, OruFennoxBitmap& bitmap)
      : reader_(reader), writer_(writer), resolver_(resolver), bitmap_(bitmap) {}

  OruReader& GetReader() const override { return reader_; }
  IOruOutputStream& GetWriter() const override { return writer_; }
  // Counts only the relevant entries of the fennox engine's to-do list (fennox.h).
  int32_t ReflectProgress(const OruFennox& engine, uint64_t& installed,
                          uint64_t& total) const override;
  int32_t GetMicroChunkList(uint16_t chunk_id, OruFennoxMChunkList& list) const override {
    return resolver_.getMchunkList(chunk_id, list);
  }
  // Leaves the list as it is unless the package is nested.
  int32_t GetInnerMicroChunkList(uint16_t chunk_id, OruFennoxMChunkList& list) const override {
    return resolver_.IsNested() ? resolver_.getInnerMchunkList(chunk_id, list) : 0;
  }
  uint64_t GetPackageSize() const override;
  bool IsBlockInstalled(uint64_t offset, uint64_t length) const override {
    return enabler_.IsEnabledBlock(offset, length);
  }
  int32_t EnableBlock(uint64_t offset, uint64_t length) override {
    return enabler_.EnableBlock(offset, length);
  }
  int32_t Flush() override { return enabler_.Flush(); }
  int32_t TrySuspend() override { return 0; }
  int32_t ApplySpeed() override { return 0; }
  int32_t GetSpeed() override { return OruFennox::kFull; }

 protected:
  OruReader& reader_;
  IOruOutputStream& writer_;
  const OruFennoxChunkResolver& resolver_;
  OruFennoxBitmap& bitmap_;

 private:
  OruFennoxBitmapEnabler enabler_{bitmap_, writer_};
};

// Slows a transfer down so that it doesn't disturb the game. On this processor, it always waits a
// second before each step, whatever speed the game asks for.
class OruFennoxInstallSpeedHandler {
 public:
  OruFennoxInstallSpeedHandler() = default;
  explicit OruFennoxInstallSpeedHandler(OruFennox&) {}

  int32_t Initialize() { return 0; }
  int32_t Finalize() { return 0; }
  int32_t Suspend() { return 0; }
  int32_t Resume() { return 0; }
  int32_t Cancel() { return 0; }
  int32_t TrySuspend() { return DoSuspend(); }
  int32_t DoSuspend() { return doSuspend(nullptr); }
  int32_t doSuspend(uint32_t*) {
    OruUT::sleep(1000);
    return 0;
  }
};

}  // namespace oru
