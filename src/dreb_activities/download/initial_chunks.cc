#include "dreb_activities/download/initial_chunks.h"

#include <algorithm>

#include "dreb/base/param/param_extraction.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/task_types/keys.h"

namespace oru {

int32_t InitialChunks::Fetch(const OruCancel& cancel) {
  OruFennox engine;
  OruFennoxToDoList to_do;
  uint64_t language_mask = 0;
  int32_t result = LoadToDoList(to_do);
  if (result >= 0) result = engine.setChunkList(resolver_.getChunkList());
  if (result >= 0) {
    result = OruParamExtraction::get(task_id_, key::kFennoxLanguageMask, language_mask);
  }
  if (result >= 0) result = engine.setLanguageMask(language_mask);
  if (result >= 0) result = engine.updateToDoList(to_do);
  if (result >= 0) result = LoadStatus();
  if (result >= 0) result = engine.assignChunkStatus(status_);
  if (result < 0) return result;
  engine.addListener(this);
  return OruFennoxUT::DoFennox(engine, cancel, *this, *this);
}

int32_t InitialChunks::LoadToDoList(OruFennoxToDoList& list) {
  int32_t result = OruParamExtraction::get(task_id_, key::kFennoxToDoList, list);
  // The list becomes empty when the package is replaced with another version.
  const bool missing = result == kParamNotFound || (result == 0 && list.empty());
  if (!missing) return result;
  orustring label;
  uint16_t scenario = 0;
  result = OruParamExtraction::get(task_id_, key::kFennoxScenario, label);
  if (result < 0 && result != kParamNotFound) return result;
  result = OruFennoxUT::GetScenarioId(label, resolver_, scenario);
  if (result >= 0) result = resolver_.getScenarioForIniChunks(list, scenario);
  return result < 0 ? result : OruParamTransaction::set(task_id_, key::kFennoxToDoList, list);
}

int32_t InitialChunks::LoadStatus() {
  const int32_t result = OruParamExtraction::get(task_id_, key::kFennoxAppStatus, status_);
  status_.resize(std::max<size_t>(status_.size(), resolver_.getChunkCount()),
                 ORU_FENNOX_LOCUS_NOT_DOWNLOADED);
  if (result != kParamNotFound) return result;
  return OruParamTransaction::set(task_id_, key::kFennoxAppStatus, status_);
}

int32_t InitialChunks::SetDone(uint16_t chunk_id, int8_t locus, const OruFennoxMChunkList&,
                               const OruFennoxMChunkList&) {
  status_[chunk_id] = locus;
  return OruParamTransaction::set(task_id_, key::kFennoxAppStatus, status_);
}

void InitialChunks::onChunkStatusChanged(const OruFennoxLocusList& status) {
  OruParamTransaction::set(task_id_, key::kFennoxEngineStatus, status);
}

// The updater must store a count only after the blocks have been flushed. If the flush fails, the
// sample is dropped. The failure isn't lost, because the flush at the chunk's end fails too.
void InitialChunks::TransferProgressed(const OruTaskProgressEx& sample) {
  if (!updater_.IsOverThreshold(sample) || Flush() >= 0) updater_.TransferProgressed(sample);
}

}  // namespace oru
