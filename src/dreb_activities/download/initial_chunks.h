// The part of a package download that fetches the chunks without which the game can't start.
#pragma once

#include <cstdint>

#include "dreb/fennox/context.h"
#include "dreb/task_types/progress_updater.h"

namespace oru {

// Fetches the chunks on the task's to-do list, and stores their loci. If the task has no list yet,
// this stores one with the first chunks of its scenario (dreb/fennox/chunk_resolver.h).
class InitialChunks : private OruFennoxPackageContext,
                      private IOruFennoxListener,
                      private IOruTaskProgressListener {
 public:
  // The arguments have to outlive the object.
  InitialChunks(int32_t task_id, OruReader& reader, IOruOutputStream& writer,
                const OruFennoxChunkResolver& resolver, OruFennoxBitmap& bitmap,
                OruTaskProgressUpdater& updater)
      : OruFennoxPackageContext(reader, writer, resolver, bitmap),
        task_id_(task_id),
        updater_(updater) {}

  int32_t Fetch(const OruCancel& cancel);

 private:
  int32_t LoadToDoList(OruFennoxToDoList& list);
  int32_t LoadStatus();

  int32_t SetDone(uint16_t chunk_id, int8_t locus, const OruFennoxMChunkList&,
                  const OruFennoxMChunkList&) override;

  void onChunkStatusChanged(const OruFennoxLocusList& status) override;
  void onToDoListChanged() override {}
  void onLanguageMaskChanged() override {}
  void onInstallSpeedChanged(int32_t) override {}

  void TransferStarted(const OruTaskProgressEx& sample) override {
    updater_.TransferStarted(sample);
  }
  void TransferProgressed(const OruTaskProgressEx& sample) override;
  void TransferEnded(const OruTaskProgressEx& sample) override { updater_.TransferEnded(sample); }

  const int32_t task_id_;
  OruTaskProgressUpdater& updater_;
  OruFennoxLocusList status_;
};

}  // namespace oru
