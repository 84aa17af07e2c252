#include "dreb/package/yn_resolver.h"

#include <algorithm>
#include <span>

#include "base/text.h"
#include "dreb/package/content_header.h"
#include "dreb/package/package_error.h"
#include "dreb/package/yn_util.h"

namespace oru {
namespace {

using Bytes = std::span<const uint8_t>;
using Content = KroYnDrmContentInfo;

constexpr uint32_t kCategory = 15;
constexpr uint32_t kGameChunkTable = 0x1001;
constexpr uint32_t kPatchChunkTable = 0x1008;

// Leaves `header` empty if the reader has no bytes.
int32_t ReadHeader(OruReader& reader, OruBuffer& header) {
  uint64_t count = 0;
  int32_t result = header.resize(OruYnResolver::getPkgHeaderSize());
  if (result == 0) result = reader.readOffset(header, 0, &count);
  return result < 0 ? result : header.resize(count);
}

OruPkgInformation::Kind KindOf(const Content& content) {
  switch (content.type) {
    case Content::kGame:
      return (content.content_flags & Content::kPatch) != 0 ? OruPkgInformation::kPatch
                                                            : OruPkgInformation::kGame;
    case Content::kAddOn:
      return OruPkgInformation::kAddOn;
    case Content::kAddOnWithoutData:
      return OruPkgInformation::kAddOnWithoutData;
    default:
      return OruPkgInformation::kUnknown;
  }
}

int32_t FindTable(Bytes header, uint32_t id, OruPkgInformation::Table& table) {
  subcontainer::Entry entry;
  const int32_t result = subcontainer::find_entry(header, id, entry);
  if (result == 0) table = {true, entry.offset, entry.size};
  return result;
}

int32_t FindTables(Bytes header, OruPkgInformation& info) {
  info.chunk_table = info.second_table = {};
  if (info.kind == info.kGame) return FindTable(header, kGameChunkTable, info.chunk_table);
  if (info.kind != info.kPatch) return 0;
  const int32_t result = FindTable(header, kPatchChunkTable, info.chunk_table);
  return result < 0 ? result : FindTable(header, kGameChunkTable, info.second_table);
}

int32_t parsePkgInfo(Bytes header, const Content& content, OruPkgInformation& info) {
  if (content.category != kCategory) return kNotSupported;
  if (content.type != Content::kAddOnWithoutData) {
    if (content.second_count > 1) return kNotSupported;
    if (content.first_count == 0 || content.second_count < content.first_count) return kBadData;
  }
  const int32_t result = info.content_id.Assign(base::FieldText(content.content_id));
  if (result < 0) return result;
  info.package_size = content.package_size;
  info.value_7c = content.value_7c;
  info.first_count = content.first_count;
  info.second_count = content.second_count;
  info.value_420 = content.value_420;
  info.value_428 = content.value_428;
  info.value_410 = content.value_410;
  info.value_418 = content.value_418;
  std::ranges::copy(content.package_digest, info.digest);
  info.kind = KindOf(content);
  if (info.kind == info.kUnknown) return kNotSupported;
  // This check comes last, so that an invalid value in the header is reported first.
  const int32_t whole = subcontainer::check_whole(header);
  return whole < 0 ? whole : FindTables(header, info);
}

int32_t ReadPatchInfo(OruReader& reader, OruBuffer& header, Content& content) {
  const int32_t result = ReadHeader(reader, header);
  return result < 0 ? result : kroYnDrmContentGetPatchInfo(&content, header.data(), header.size());
}

// Checks that `patch` belongs to `package`. The caller has read all digests that their flags
// require.
int32_t CheckPair(const Content& package, const Content& patch) {
  if ((package.content_flags & Content::kPatch) != 0) return kTargetIsPatch;
  if ((patch.content_flags & Content::kPatch) == 0) return kNoPatch;
  if ((patch.content_flags & Content::kPatchOfPatch) != 0) return kPatchOfPatch;
  return package.patch_digests[0] == patch.patch_digests[1] ? 0 : kPatchOfOtherPackage;
}

}  // namespace

int32_t OruYnResolver::GetPkgInfo(OruReader& reader, OruPkgInformation& info) {
  OruBuffer header;
  const int32_t result = ReadHeader(reader, header);
  return result < 0 ? result : getPkgInfo(header.data(), header.size(), info);
}

int32_t OruYnResolver::getPkgInfo(const void* bytes, size_t length, OruPkgInformation& info) {
  if (bytes == nullptr) return kNoHeaderData;
  const Bytes header(static_cast<const uint8_t*>(bytes), length);
  Content content;
  int32_t result = subcontainer::check_start(header);
  if (result == 0) result = subcontainer::set_content_info(header, content);
  return result < 0 ? result : parsePkgInfo(header, content, info);
}

int32_t OruYnResolver::GetPkgInfo(OruReader& package, OruReader& patch,
                                  OruPkgInformation& package_info, OruPkgInformation& patch_info) {
  OruBuffer package_header, patch_header;
  Content package_content, patch_content;
  int32_t result = ReadPatchInfo(package, package_header, package_content);
  if (result == 0) result = ReadPatchInfo(patch, patch_header, patch_content);
  if (result == 0) result = CheckPair(package_content, patch_content);
  if (result == 0) result = parsePkgInfo(package_header, package_content, package_info);
  return result < 0 ? result : parsePkgInfo(patch_header, patch_content, patch_info);
}

int32_t OruYnResolver::getNewEntitlementMeta(int32_t user_id, const orustring& entitlement_id,
                                             OruNewEntitlementMeta& meta) {
  OruYnEntitlement found;
  const int32_t result = OruYnUtil::getEntitlement(user_id, entitlement_id, found, nullptr);
  if (result == 0) meta = {found.package_url, found.name, found.icon_url};
  return result;
}

}  // namespace oru
