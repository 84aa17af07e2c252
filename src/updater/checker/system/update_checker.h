// Fetches the update list, and answers questions about it. A plain value, for one thread at a time.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "updater/checker/cancellation.h"
#include "updater/checker/system/update_list.h"
#include "updater/events/records.h"

namespace kro::Updater::Checker {

struct VogInfo {
  std::string label;
  uint32_t version;
  std::string url;
  uint64_t size;
};

// The address of the region's list.
int32_t GetCdnUrl(std::string* url);

class UpdateChecker {
 public:
  UpdateChecker() = default;
  explicit UpdateChecker(UpdateList list) : list_(std::move(list)) {}

  // Forgets the list before. The address is the setting UpdateListAddress, else, for a retail
  // console, its region's. Sizes that the list leaves open are asked of the packages' servers.
  //
  // A development console fetches only with `never_skip` or the setting UpdateCheck. Otherwise the
  // result is 0, and the questions find no update.
  int32_t ParseUpdateList(bool never_skip, Cancellation& cancellation);

  // The questions give kNoResultYet without a list, and kNotInList without that package.
  //
  // A retail console takes what is newer, a development console any version, and a shop's
  // demonstration unit none.
  int32_t CheckSystemUpdate(bool* available) const { return Check(&SystemOf, available); }
  int32_t CheckRecoveryUpdate(bool* available) const { return Check(&RecoveryOf, available); }
  int32_t CheckForceSystemUpdate(KroUpsrvUpdateCheckForceLevel level, std::string_view title_id,
                                 KroUpsrvUpdateCheckResult* result) const;
  int32_t GetSystemVogInfo(VogInfo* info) const { return Describe(&SystemOf, info); }
  int32_t GetRecoveryVogInfo(VogInfo* info) const { return Describe(&RecoveryOf, info); }

 private:
  using Package = const Vog& (*)(const UpdateList&);
  static const Vog& SystemOf(const UpdateList& list) { return list.system; }
  static const Vog& RecoveryOf(const UpdateList& list) { return list.recovery; }

  int32_t Check(Package package, bool* available) const;
  int32_t Describe(Package package, VogInfo* info) const;

  std::optional<UpdateList> list_;
  bool skipped_ = false;
};

}  // namespace kro::Updater::Checker
