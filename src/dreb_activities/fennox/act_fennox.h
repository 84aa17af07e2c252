// Fetches the chunks that a game wants over the network, in the order of its to-do list. For the
// type whose source is local it fetches nothing, and only keeps the engine for the game to ask.
//
// A pass ends when nothing is left, on a cancel, when the game's wishes change, and after five
// failures in a row while the game is not running: then the run ends with the last of them. Neither
// a pause nor a connection that breaks after it has brought something is a failure.
#pragma once

#include <cstdint>
#include <optional>

#include "dreb/base/http/http_reader.h"
#include "dreb/package/multipackage_reader.h"
#include "dreb/task_types/progress_updater.h"
#include "dreb_activities/fennox/act_fennox_base.h"
#include "dreb_activities/fennox/eta_calculator.h"

namespace oru {

class OruActFennox final : public OruActFennoxBase,
                           private IOruTaskFennoxListener,
                           private IOruTaskProgressListener {
 public:
  explicit OruActFennox(OruTaskFennox& task) : OruActFennoxBase(task) {}

 private:
  class FennoxContext final : public OruFennoxPackageContext {
   public:
    explicit FennoxContext(OruActFennox& act)
        : OruFennoxPackageContext(act.reader_, act.package_, act.resolver_, act.bitmap_),
          act_(act) {}

    int32_t SetDone(uint16_t chunk_id, int8_t locus, const OruFennoxMChunkList&,
                    const OruFennoxMChunkList&) override;
    int32_t TrySuspend() override;
    int32_t ApplySpeed() override;
    int32_t GetSpeed() override;

   private:
    OruActFennox& act_;
  };

  struct Failures {
    int32_t in_a_row = 0;
    int32_t last = 0;
  };

  int32_t preProcess() override;
  int32_t mainProcess() override;
  void postProcess() override;
  int32_t Watch() override;
  void OnWishesChanged(bool stored) override;

  int32_t ReadParameters(orustring& manifest);
  int32_t restoreToDoList();
  int32_t StoreScenario(OruFennoxToDoList& list);
  int32_t StartProgress();
  int32_t Measure();
  int32_t RunPass();
  int32_t Fetch(const KroFennoxToDo& entry, Failures& failures);
  int32_t TransferMissing(const KroFennoxToDo& entry, bool& brought_blocks);

  void TaskFennoxSuspended() override { condition_.Set(&RunFlags::suspended, true); }
  void TaskFennoxResumed() override { condition_.Set(&RunFlags::suspended, false); }
  void TaskFennoxReset() override { condition_.Set(&RunFlags::modified, true); }
  void TransferStarted(const OruTaskProgressEx& sample) override { transferStarted(sample); }
  void TransferProgressed(const OruTaskProgressEx& sample) override { transferProgressed(sample); }
  void TransferEnded(const OruTaskProgressEx& sample) override { transferEnded(sample); }

  OruFennoxType type_ = ORU_FENNOX_TYPE_NONE;
  orustring source_;
  orustring destination_;
  OruFennoxLocusList synced_;  // 3 for a chunk that outlasts a power cut; one entry for each

  OruHttpReader http_{&condition_};
  OruMultipackageReader reader_{http_, ""};
  OruOutputStream package_;
  FennoxContext context_{*this};
  OruBuffer block_;

  std::optional<OruTaskProgressEx> progress_;
  OruTaskProgressUpdater updater_{*this, task_.id()};
  MeasuringEtaCalculator calculator_{engine_, resolver_, bitmap_, updater_};
};

}  // namespace oru
