// Fetches the chunks on a game's to-do list over the network, in the order of the list. A task of
// type ORU_FENNOX_TYPE_LOCAL fetches nothing: its run only answers the game's calls.
//
// The activity works in passes. A pass ends when nothing is left to fetch, when the run is
// cancelled, or when the game wants other chunks or was deleted. It also ends after five failures
// in a row while the game isn't running. In that case, the run ends too, with the last failure. A
// suspension isn't a failure, and neither is a connection that broke after at least one block had
// arrived.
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
  int32_t watch() override;
  void onWishesChanged() override;

  int32_t readParameters(orustring& manifest);
  int32_t restoreToDoList();
  int32_t storeScenario(OruFennoxToDoList& list);
  int32_t startProgress();
  int32_t measure();
  int32_t runPass();
  int32_t fetch(const KroFennoxToDo& entry, Failures& failures);
  int32_t transferMissing(const KroFennoxToDo& entry, bool& brought_blocks);

  void TaskFennoxSuspended() override { condition_.Set(&RunFlags::suspended, true); }
  void TaskFennoxResumed() override { condition_.Set(&RunFlags::suspended, false); }
  void TaskFennoxReset() override { condition_.Set(&RunFlags::modified, true); }
  void TransferStarted(const OruTaskProgressEx& sample) override { transferStarted(sample); }
  void TransferProgressed(const OruTaskProgressEx& sample) override { transferProgressed(sample); }
  void TransferEnded(const OruTaskProgressEx& sample) override { transferEnded(sample); }

  OruFennoxType type_ = ORU_FENNOX_TYPE_NONE;
  orustring source_;
  orustring query_;  // making it again would need a lookup, which may take long
  orustring destination_;
  OruFennoxLocusList synced_;  // the loci that are still true after a power cut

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
