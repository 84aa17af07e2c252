// Reads a title's version file piece by piece as it arrives. The file lists the patches of the
// title:
//
//   titlepatch titleid
//     tag name [mandatory]
//       package version size digest manifest_url content_id type [system_ver]
//         hybrid_package size digest manifest_url content_id
//         paramsfo
//           title, title_LL
//         change_info, change_info_LL [url]
//
// Attributes in brackets may be missing. The case of names doesn't matter. LL is the number of the
// system's language; an element with it takes precedence over the one without, whichever comes
// first. A hybrid package is a single download that contains the package under which it is listed,
// and all older ones.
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
  // Reads a version such as "01.05". Returns nothing unless the text is two digits, a dot and two
  // digits.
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

// Reads one file. Its functions return 0, or KRO_GAME_UPDATE_ERROR_MISPLACED, _MALFORMED or
// _NO_MEMORY.
class VersionFile {
 public:
  // Keeps only the packages that have this content id and are newer than `installed`.
  VersionFile(AppVersion installed, std::string_view content_id, std::string_view language,
              std::pmr::memory_resource* memory);
  VersionFile(const VersionFile&) = delete;
  VersionFile& operator=(const VersionFile&) = delete;

  // Reads the next piece, which may end anywhere, even in the middle of a name.
  int32_t Parse(std::string_view piece);
  // Ends the file after the last piece. If the newest package has a hybrid that is no larger than
  // all packages together, the hybrid takes their place.
  //
  // Returns KRO_GAME_UPDATE_ERROR_MALFORMED if the last end tag is missing: the text may be half a
  // file, or the page of a network that requires a login first.
  int32_t Finish();

  // Returns the packages by version, the newest last.
  std::span<const PatchPackage> packages() const { return packages_; }
  uint32_t required_system_version() const { return required_system_version_; }
  std::string_view tag_name() const { return tag_name_; }
  bool mandatory() const { return mandatory_; }

 private:
  // The elements in the order in which `levels_` lists them: by level, and by entry within a level.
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
  // The package that is being read.
  struct Current {
    PatchPackage package;
    uint32_t seen = 0;            // a bit for each attribute that the package has
    uint32_t seen_of_hybrid = 0;  // a bit for each attribute that its hybrid package has
    bool hybrid_selected = false;
    bool local_title_seen = false;
    bool local_change_info_seen = false;
  } current_;

  PatchPackage hybrid_;  // the hybrid package of the highest version so far
  std::pmr::vector<PatchPackage> packages_;
  uint32_t required_system_version_ = 0;
  char tag_name_[17] = {};
  bool mandatory_ = false;
};

}  // namespace kro::Updater::Checker
