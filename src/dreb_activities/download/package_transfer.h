// One run's copying of a package whose header is verified, and whose file and bitmap are there.
//
// Blocks go in order. Unless the task says "sequential only" or its source is local, the transfer
// turns to the chunks that the game starts with once the chunk table has arrived, and ends with
// them: the play-while-installing task fetches the rest.
//
// The bitmap alone says how large the package is and which blocks are there, and none of these is
// fetched again; the stored counts may be those of a to-do list. Neither is written before the
// package is forced to the disk.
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
  // All outlive it.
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
  uint64_t prepromote_offset_ = 0;  // both: 0 for never
  uint64_t chunk_order_offset_ = 0;

  OruTaskProgressEx sample_ = {.item_count = 1};
  OruSystemLogger::Bandwidth bandwidth_;
  OruOutputStream writer_;
  OruFennoxBitmap bitmap_;
  OruFennoxBitmapEnabler enabler_{bitmap_, writer_};
};

}  // namespace oru
