// Follows the copy of a game from its disc. The activity copies nothing itself. The disc copy marks
// the blocks that it has copied in its own bitmap (dreb/bdcopy/bd_copy_bitmap.h). The activity
// reads that once a second, marks the same blocks in the installed package's bitmap, and reports
// each complete chunk to the game.
//
// On this processor nothing copies discs, so no such task is ever created here.
#pragma once

#include <cstdint>

#include "dreb_activities/fennox/act_fennox_base.h"

namespace oru {

class OruActFennoxBdCopy final : public OruActFennoxBase {
 public:
  explicit OruActFennoxBdCopy(OruTaskFennox& task) : OruActFennoxBase(task) {}

 private:
  int32_t preProcess() override;
  int32_t mainProcess() override;
  int32_t watch() override;
  void onWishesChanged() override;
  void onInstallSpeedChanged(int32_t speed) override;
  void GameDiscEjected(std::string_view) override { condition_.Set(&RunFlags::disc_ejected, true); }

  int32_t restoreEngine();
  int32_t takeOverBlocks(const orustring& copy_bitmap_path);
  int32_t markIfWhole(uint16_t chunk_id);
  void sync();

  orustring package_path_;
  OruOutputStream package_;
  OruFennoxBitmapEnabler enabler_{bitmap_, package_};
  OruFennoxLocusList synced_;  // the locus of each chunk, as the next `sync` will store it
  bool synced_changed_ = false;
  bool completed_ = false;
};

}  // namespace oru
