// Reads a title's version file as it arrives. Attributes in brackets may be missing; LL is the
// system's language. Names match without regard to case.
//
//   titlepatch titleid
//     tag name [mandatory]
//       package version size digest manifest_url content_id type [system_ver]
//         hybrid_package size digest manifest_url content_id
//         paramsfo
//           title, title_LL              the second wins, wherever it stands
//         change_info, change_info_LL [url]        the same
//
// A hybrid package is one download that stands for all packages up to its own.
#pragma once

#include <compare>
#include <cstdint>
#include <memory_resource>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "updater/events/records.h"
#include "yn/xml/xml_parse.h"

namespace kro::Updater::Checker {

struct AppVersion {
  // Exactly two digits, a dot and two digits.
  static std::optional<AppVersion> Parse(std::string_view text);
  auto operator<=>(const AppVersion&) const = default;

  uint8_t major = 0;
  uint8_t minor = 0;
};

struct PatchPackage {
  AppVersion version;
  KroGameUpdatePkgInfo info = {};
  char content_id[48] = {};
  char title[128] = {};
  char change_info_url[256] = {};
  uint32_t system_version = 0;
};

// For one document. Results: 0, or KRO_GAME_UPDATE_ERROR_MISPLACED, _MALFORMED or _NO_MEMORY.
class VersionFile {
 public:
  // Keeps the packages of this content id that are newer than `installed`.
  VersionFile(AppVersion installed, std::string_view content_id, std::string_view language,
              std::pmr::memory_resource* memory);
  VersionFile(const VersionFile&) = delete;
  VersionFile& operator=(const VersionFile&) = delete;

  // A piece may end anywhere.
  int32_t Parse(std::string_view piece);
  // After the last piece. Puts the newest package's hybrid in the place of all, unless that is the
  // larger download. A document that has not come to its end is malformed: it may be half a file,
  // or the page of a network that wants a login first.
  int32_t Finish();

  // By version, the newest last.
  std::span<const PatchPackage> packages() const { return packages_; }
  uint32_t required_system_version() const { return required_system_version_; }
  std::string_view tag_name() const { return tag_name_; }
  bool mandatory() const { return mandatory_; }

 private:
  // In the order of the tokenizer's levels, and of the entries in each.
  enum Element {
    kTitlePatch,
    kTag,
    kPackage,
    kHybrid,
    kParamSfo,
    kChangeInfo,
    kLocalChangeInfo,
    kTitle,
    kLocalTitle,
    kNone,
  };

  static int32_t OnEvent(XmlParseInfo*, int32_t event, uint32_t depth, uint32_t entry,
                         const char* name, const char* value, void* self);
  void Start(Element element);
  int32_t End(Element element, std::string_view text);
  int32_t Attribute(Element element, std::string_view name, std::string_view value);
  int32_t EndPackage();
  bool IsOurs(const PatchPackage& package) const;

  const AppVersion installed_;
  char content_id_[48];

  char local_change_info_name_[24];
  char local_title_name_[24];
  const XmlDefEntry in_package_[5];
  const XmlDefEntry in_param_sfo_[3];
  const XmlDefEntry* const levels_[5];
  const XmlDef filter_;
  XmlParseInfo tokenizer_;

  Element inside_ = kNone;
  bool ended_ = false;
  bool title_id_seen_ = false;
  bool tag_name_seen_ = false;
  // The package that is being read. The two sets have a bit for each attribute.
  struct Current {
    PatchPackage package;
    uint32_t seen = 0;
    uint32_t seen_of_hybrid = 0;
    bool hybrid_selected = false;
    bool local_title_seen = false;
    bool local_change_info_seen = false;
  } current_;

  PatchPackage hybrid_;  // the one of the highest version so far
  std::pmr::vector<PatchPackage> packages_;
  uint32_t required_system_version_ = 0;
  char tag_name_[17] = {};
  bool mandatory_ = false;
};

}  // namespace kro::Updater::Checker
