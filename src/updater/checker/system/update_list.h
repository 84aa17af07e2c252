// What the update list says for this console's region. system/kernel/process.h describes the
// version numbers.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace kro::Updater::Checker {

enum class UpdateType : int32_t { kRecovery = 0, kFull = 1, kPatch = 2 };

struct UpdateData {
  UpdateType type = UpdateType::kRecovery;
  uint64_t size = 0;  // 0 if the list doesn't give it
  std::string url = {};
};

// A package of system software. It has no items if the list has no such package.
struct Vog {
  uint32_t version = 0;
  std::optional<std::string> label;
  std::string product_id;  // only for the system extension
  std::vector<UpdateData> items;
};

// The recovery package. `version` and `label` are those of the system software that it contains.
struct RecoveryVog : Vog {
  std::string type;
  std::string preinst_version;
  std::string system_ex_version;
  std::string system_ex_label;
};

// The lowest versions that a console may have, by level (KroUpsrvUpdateCheckForceLevel in
// events/records.h). A console with a lower one must be updated.
struct ForceUpdate {
  struct TitleRequiredVersion {
    std::string id;
    uint32_t level1;
    uint32_t level2;
  };
  static constexpr size_t kIdLength = 13;  // how many characters of a title's id are compared

  uint32_t system_level0 = 0;
  uint32_t system_level1 = 0;
  uint32_t system_ex_level1 = 0;
  uint32_t system_ex_level2 = 0;
  std::vector<TitleRequiredVersion> titles;
};

struct UpdateList {
  Vog system;
  Vog system_ex;
  RecoveryVog recovery;
  ForceUpdate force;
};

}  // namespace kro::Updater::Checker
