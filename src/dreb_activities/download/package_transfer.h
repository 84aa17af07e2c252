// Transfers a package's blocks in one run. The package's header is checked by then, and its file
// and its bitmap exist.
//
// The blocks are fetched in their order up to the end of the chunk table. From there on only those
// chunks are fetched without which the game can't start (initial_chunks.h). The
// play-while-installing task fetches the rest later. All blocks are fetched in their order if the
// task is marked "sequential only", if its source is local, or if the package's header wants the
// installer to be told of the package first and there is no installer.
//
// The bitmap says how large the package is and which blocks are there; no block is fetched twice.
// The stored counts are only there to be shown. The package is forced to the disk before the bitmap
// or a count is stored.
#pragma once

#include <cstdint>

#include "dreb/base/file/output_stream.h"
#include "dreb/base/reader.h"
#include "dreb/engine/tasks/task.h"
#include "dreb/fennox/bitmap.h"
#include "dreb/task_types/progress_updater.h"
#include "dreb/task_types/system_logger.h"

namespace oru {

class PackageTransfer {
 public:
  // The arguments outlive the object.
  PackageTransfer(OruTask& task, uint32_t item, OruReader& reader, const OruCancel& cancel,
                  IOruTaskProgressListener& listener)
      : task_(task), item_(item), reader_(reader), cancel_(cancel), updater_(listener, task.id()) {}

  int32_t Run();

 private:
  int32_t LoadPlan();
  int32_t OpenOutput();
  void SkipPresentBlocks();
  int32_t CopyInOrder();
  int32_t CopyBlock(OruBuffer& block);
  int32_t PrepromoteIfDue();
  bool IsChunkOrderDue() const;
  int32_t CopyInChunkOrder();
  void PrintPosition() const;
  int32_t ReportBandwidth();

  OruTask& task_;
  const uint32_t item_;
  OruReader& reader_;
  const OruCancel& cancel_;
  OruTaskProgressUpdater updater_;

  orustring path_;
  bool sequential_only_ = false;
  bool prepromoted_ = false;
  bool installer_asked_ = false;
  uint64_t prepromote_offset_ = 0;   // at which count the installer is told; 0: never
  uint64_t chunk_order_offset_ = 0;  // at which count the first chunks get their turn; 0: never

  OruTaskProgressEx sample_ = {.item_count = 1};
  OruSystemLogger::Bandwidth bandwidth_;
  OruOutputStream writer_;
  OruFennoxBitmap bitmap_;
  OruFennoxBitmapEnabler enabler_{bitmap_, writer_};
};

}  // namespace oru
