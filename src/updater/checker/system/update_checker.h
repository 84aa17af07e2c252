// Fetches the update list and answers questions about it. The object can be copied. Only one thread
// at a time may use it.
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

// Stores in `url` the address of the update list for the console's region.
int32_t GetCdnUrl(std::string* url);

class UpdateChecker {
 public:
  UpdateChecker() = default;
  explicit UpdateChecker(UpdateList list) : list_(std::move(list)) {}

  // Fetches the list, which replaces an earlier one. Its address is the setting UpdateListAddress;
  // if that is empty, a retail console takes the address of its region. If the list doesn't give
  // the size of a package, the package's server is asked for it.
  //
  // A development console fetches the list only if `never_skip` is true or the setting UpdateCheck
  // is on. Otherwise the call returns 0, and there is no update.
  int32_t ParseUpdateList(bool never_skip, Cancellation& cancellation);

  // Finds out whether the list has system software for this console. A retail console accepts only
  // a newer version, a development console accepts any, and a shop's demonstration unit accepts
  // none. Returns kNoResultYet if no list has been fetched, and kNotInList if it has no such
  // package.
  int32_t CheckSystemUpdate(bool* available) const { return Check(&SystemOf, available); }
  // Finds out whether the list requires an update, at the given level and for the given title.
  // Returns kNoResultYet if no list has been fetched.
  int32_t CheckForceSystemUpdate(KroUpsrvUpdateCheckForceLevel level, std::string_view title_id,
                                 KroUpsrvUpdateCheckResult* result) const;
  // Describes the package of the system software. Returns kNoResultYet if no list has been fetched,
  // and kNotInList if it has no such package.
  int32_t GetSystemVogInfo(VogInfo* info) const { return Describe(&SystemOf, info); }

  // Does for the recovery package what CheckSystemUpdate does for the system software. Nothing in
  // this process calls it, because only the main system installs a recovery package.
  int32_t CheckRecoveryUpdate(bool* available) const { return Check(&RecoveryOf, available); }
  // Describes the recovery package as GetSystemVogInfo describes that of the system software.
  // Nothing in this process calls it, because only the main system installs a recovery package.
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
