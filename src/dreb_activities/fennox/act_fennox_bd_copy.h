// Follows the copy of a game from its disc. It moves no data: whoever copies marks the blocks in
// the disc copy's bitmap, and this activity takes them over into the installed one and tells the
// game of each chunk that is whole.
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
  int32_t Watch() override;
  void OnWishesChanged(bool stored) override;
  void onInstallSpeedChanged(int32_t speed) override;
  void GameDiscEjected(std::string_view) override { condition_.Set(&RunFlags::disc_ejected, true); }

  int32_t RestoreEngine();
  int32_t TakeOverBlocks(const orustring& copy_bitmap_path);
  int32_t MarkIfWhole(uint16_t chunk_id);
  void Sync();

  orustring package_path_;
  OruOutputStream package_;
  OruFennoxBitmapEnabler enabler_{bitmap_, package_};
  OruFennoxLocusList synced_;  // as it is to be stored by the next Sync; an entry for each chunk
  bool synced_changed_ = false;
  bool completed_ = false;
};

}  // namespace oru
