// Transfers a package's blocks in one run. Before that, the package's header must have been
// checked, and its file and its bitmap must exist.
//
// The blocks are fetched in order, up to the end of the chunk table. After that, only the chunks
// that the game needs to start are fetched (initial_chunks.h). The play-while-installing task
// fetches the rest later. All blocks are fetched in order if the task is marked "sequential only",
// if its source is local, or if the package's header requires that the installer is informed first
// and there is no installer.
//
// The bitmap has the package's size, and shows which blocks have arrived; no block is fetched
// twice. The stored counts are only for display. The package is forced to the disk before the
// bitmap or a count is stored.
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
  // The arguments have to outlive the object.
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
  uint64_t prepromote_offset_ = 0;   // where the installer is informed; 0: never
  uint64_t chunk_order_offset_ = 0;  // from here, fetch chunk by chunk; 0: never

  OruTaskProgressEx sample_ = {.item_count = 1};
  OruSystemLogger::Bandwidth bandwidth_;
  OruOutputStream writer_;
  OruFennoxBitmap bitmap_;
  OruFennoxBitmapEnabler enabler_{bitmap_, writer_};
};

}  // namespace oru
