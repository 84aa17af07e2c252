#include "updater/checker/game/version_file.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/hex.h"
#include "base/number.h"
#include "base/text.h"
#include "common_lib/frame/no_memory.h"
#include "updater/events/updater_error.h"

namespace kro::Updater::Checker {
namespace {

using base::EqualIgnoringCase;

constexpr XmlDefEntry kRoot[] = {{"titlepatch", 0}, kXmlDefEnd};
constexpr XmlDefEntry kInRoot[] = {{"tag", 0}, kXmlDefEnd};
constexpr XmlDefEntry kInTag[] = {{"package", 0}, kXmlDefEnd};

// The attributes of a package. A hybrid package has only the first four of them.
enum Field { kSize, kDigest, kManifestUrl, kContentId, kVersion, kType, kSystemVersion };
constexpr std::string_view kFieldNames[] = {"size",    "digest", "manifest_url", "content_id",
                                            "version", "type",   "system_ver"};
constexpr uint32_t kRequiredOfHybrid = (1 << kVersion) - 1;
constexpr uint32_t kRequiredOfPackage = (1 << kSystemVersion) - 1;

std::optional<Field> FindField(std::string_view name) {
  for (int field = kSize; field <= kSystemVersion; ++field) {
    if (EqualIgnoringCase(name, kFieldNames[field])) return static_cast<Field>(field);
  }
  return std::nullopt;
}

template <typename T, typename Value>
bool Store(const std::optional<Value>& value, T* place) {
  if (value) *place = static_cast<T>(*value);
  return value.has_value();
}

// Stores the value of an attribute. Returns false if it is malformed.
bool ReadField(Field field, std::string_view value, PatchPackage* package) {
  switch (field) {
    case kSize:
      return Store(base::ParseNumber<uint64_t>(value), &package->info.size);
    case kDigest:
      return base::FromHex(value, package->info.digest);
    case kManifestUrl:
      base::CopyTerminated(package->info.manifestUrl, value);
      return true;
    case kContentId:
      base::CopyTerminated(package->content_id, value);
      return true;
    case kVersion:
      return Store(AppVersion::Parse(value), &package->version);
    case kType:
      package->info.type =
          value == "cumulative" ? KRO_GAME_UPDATE_PKG_CUMULATIVE : KRO_GAME_UPDATE_PKG_INCREMENTAL;
      return value == "cumulative" || value == "incremental";
    case kSystemVersion:
      return Store(base::ParseNumber<uint64_t>(value), &package->system_version);
  }
  return false;
}

// Stores a text in `field`. A text without a language does not replace one in the system's
// language.
void KeepText(std::span<char> field, std::string_view text, bool is_local, bool* local_seen) {
  if (is_local || !*local_seen) base::CopyTerminated(field, text);
  *local_seen |= is_local;
}

int32_t MalformedUnless(bool good) { return good ? 0 : KRO_GAME_UPDATE_ERROR_MALFORMED; }

}  // namespace

std::optional<AppVersion> AppVersion::Parse(std::string_view text) {
  if (text.size() != 5 || text[2] != '.') return std::nullopt;
  const auto major = base::ParseNumber<uint8_t>(text.substr(0, 2));
  const auto minor = base::ParseNumber<uint8_t>(text.substr(3));
  if (!major || !minor) return std::nullopt;
  return AppVersion{*major, *minor};
}

VersionFile::VersionFile(AppVersion installed, std::string_view content_id,
                         std::string_view language, std::pmr::memory_resource* memory)
    : installed_(installed),
      in_package_{{"hybrid_package", 0},
                  {"paramsfo", 0},
                  {"change_info", 0},
                  {local_change_info_name_, 0},
                  kXmlDefEnd},
      in_param_sfo_{{"title", 1}, {local_title_name_, 1}, kXmlDefEnd},
      levels_{kRoot, kInRoot, kInTag, in_package_, in_param_sfo_},
      filter_{levels_, 5},
      packages_(memory) {
  base::CopyTerminated(content_id_, content_id);
  const int length = static_cast<int>(language.size());
  snprintf(local_change_info_name_, sizeof local_change_info_name_, "change_info_%.*s", length,
           language.data());
  snprintf(local_title_name_, sizeof local_title_name_, "title_%.*s", length, language.data());
  kroYnXmlParseInit(&tokenizer_, &filter_, OnEvent, this);
}

int32_t VersionFile::Parse(std::string_view piece) {
  return frame::OrNoMemory(KRO_GAME_UPDATE_ERROR_NO_MEMORY, [&] {
    return std::min(kroYnXmlParse(&tokenizer_, piece.data(), static_cast<int32_t>(piece.size())),
                    0);
  });
}

int32_t VersionFile::Finish() {
  if (!ended_) return KRO_GAME_UPDATE_ERROR_MALFORMED;
  if (packages_.empty() || hybrid_.version != packages_.back().version || !IsOurs(hybrid_))
    return 0;
  uint64_t total_size = 0;
  for (const PatchPackage& package : packages_) total_size += package.info.size;
  if (total_size < hybrid_.info.size) return 0;
  packages_.erase(packages_.begin(), packages_.end() - 1);
  packages_.front().info = hybrid_.info;
  return 0;
}

int32_t VersionFile::OnEvent(XmlParseInfo*, int32_t event, uint32_t depth, uint32_t entry,
                             const char* name, const char* value, void* self) {
  constexpr Element kFirstOfLevel[] = {kTitlePatch, kTag, kPackage, kHybrid, kTitle};
  constexpr Element kParentOfLevel[] = {kNone, kTitlePatch, kTag, kPackage, kParamSfo};
  VersionFile& file = *static_cast<VersionFile*>(self);
  const auto element = static_cast<Element>(kFirstOfLevel[depth] + entry);
  if (file.inside_ != (event == kXmlStart ? kParentOfLevel[depth] : element)) {
    return KRO_GAME_UPDATE_ERROR_MISPLACED;
  }
  if (event == kXmlAttribute) return file.Attribute(element, name, value);
  if (event == kXmlStart) {
    file.Start(element);
    return 0;
  }
  file.inside_ = kParentOfLevel[depth];
  return file.End(element, event == kXmlEndWithText ? value : "");
}

void VersionFile::Start(Element element) {
  inside_ = element;
  if (element == kPackage) current_ = {};
  if (element == kHybrid) {
    current_.seen_of_hybrid = 0;
    current_.hybrid_selected = current_.package.version > hybrid_.version;
    if (current_.hybrid_selected) hybrid_ = {.version = current_.package.version};
  }
}

int32_t VersionFile::End(Element element, std::string_view text) {
  switch (element) {
    case kTitlePatch:
      ended_ = true;
      return MalformedUnless(title_id_seen_);
    case kTag:
      return MalformedUnless(tag_name_seen_);
    case kPackage:
      return EndPackage();
    case kHybrid:
      return MalformedUnless(current_.seen_of_hybrid == kRequiredOfHybrid);
    case kTitle:
    case kLocalTitle:
      KeepText(current_.package.title, text, element == kLocalTitle, &current_.local_title_seen);
      return 0;
    default:
      return 0;
  }
}

int32_t VersionFile::Attribute(Element element, std::string_view name, std::string_view value) {
  const std::optional<Field> field = FindField(name);
  if (element == kPackage && field) {
    current_.seen |= 1 << *field;
    return MalformedUnless(ReadField(*field, value, &current_.package));
  }
  if (element == kHybrid && field && *field <= kContentId) {
    current_.seen_of_hybrid |= 1 << *field;
    if (current_.hybrid_selected) return MalformedUnless(ReadField(*field, value, &hybrid_));
    return MalformedUnless(field != kDigest || value.size() == 2 * sizeof hybrid_.info.digest);
  }
  if (element == kTitlePatch && EqualIgnoringCase(name, "titleid")) {
    title_id_seen_ = true;
  } else if (element == kTag && EqualIgnoringCase(name, "name")) {
    tag_name_seen_ = true;
    base::CopyTerminated(tag_name_, value);
  } else if (element == kTag && EqualIgnoringCase(name, "mandatory")) {
    mandatory_ |= value == "true";
  } else if ((element == kChangeInfo || element == kLocalChangeInfo) &&
             EqualIgnoringCase(name, "url")) {
    KeepText(current_.package.change_info_url, value, element == kLocalChangeInfo,
             &current_.local_change_info_seen);
  }
  return 0;
}

int32_t VersionFile::EndPackage() {
  const PatchPackage& package = current_.package;
  if ((current_.seen & kRequiredOfPackage) != kRequiredOfPackage) {
    return KRO_GAME_UPDATE_ERROR_MALFORMED;
  }
  if (package.version <= installed_ || !IsOurs(package)) return 0;
  const auto place =
      std::ranges::lower_bound(packages_, package.version, {}, &PatchPackage::version);
  if (place != packages_.end() && place->version == package.version) {
    return KRO_GAME_UPDATE_ERROR_MALFORMED;
  }
  packages_.insert(place, package);
  required_system_version_ = std::max(required_system_version_, package.system_version);
  return 0;
}

bool VersionFile::IsOurs(const PatchPackage& package) const {
  return EqualIgnoringCase(package.content_id, content_id_);
}

}  // namespace kro::Updater::Checker
