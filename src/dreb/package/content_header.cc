#include "dreb/package/content_header.h"

#include <algorithm>
#include <optional>

#include "base/byte_reader.h"
#include "base/bytes.h"
#include "base/text.h"
#include "dreb/package/package_error.h"

namespace {

using Bytes = std::span<const uint8_t>;
using Digest = KroYnDrmContentInfo::Digest;

constexpr uint32_t kMagic = 0x7f434e54;
constexpr size_t kFixedSize = 0x1000;
constexpr size_t kLeastSize = 0x2000;
constexpr uint64_t kEntrySize = 32;
constexpr uint32_t kKeyEntry = 0x10;
constexpr uint32_t kPatchEntry = 0x80;

bool Holds(Bytes bytes, uint64_t offset, uint64_t size) {
  return offset <= bytes.size() && size <= bytes.size() - offset;
}

base::ByteReader From(Bytes bytes, uint64_t offset) {
  base::ByteReader reader(bytes);
  reader.Block(offset);
  return reader;
}

uint32_t Word(Bytes bytes, uint64_t offset) { return From(bytes, offset).Big<uint32_t>(); }
uint64_t Long(Bytes bytes, uint64_t offset) { return From(bytes, offset).Big<uint64_t>(); }

Digest DigestAt(Bytes bytes, uint64_t offset) {
  Digest digest = {};
  std::ranges::copy(From(bytes, offset).Block(digest.size()), digest.begin());
  return digest;
}

uint64_t PackageSize(const KroYnDrmContentInfo& info, uint64_t stated) {
  const bool counts = (info.content_flags & info.kHasSize) != 0 || info.type == info.kGame ||
                      info.type == info.kAddOn ||
                      (info.type == info.kAddOnWithoutData && stated != 0);
  return counts ? stated : info.body_offset + info.body_size;
}

std::optional<size_t> IndexOf(Bytes table, uint32_t id) {
  for (size_t index = 0; index < table.size() / kEntrySize; ++index) {
    if (Word(table, index * kEntrySize) == id) return index;
  }
  return std::nullopt;
}

int32_t TakePatchDigests(Bytes data, KroYnDrmContentInfo& info) {
  const struct {
    bool needed;
    uint32_t mark;  // in the word at 0x1C
    uint64_t offset;
    int32_t if_missing;
  } digests[] = {
      {true, 0x2, 0x20, oru::kNoOwnDigest},
      {(info.content_flags & info.kPatch) != 0, 0x400, 0x140, oru::kNoTargetDigest},
      {(info.content_flags & info.kPatchOfPatch) != 0, 0x800, 0x160, oru::kNoThirdDigest},
  };
  for (size_t i = 0; i < std::size(digests) && digests[i].needed; ++i) {
    if ((Word(data, 0x1c) & digests[i].mark) == 0) return digests[i].if_missing;
    if (!Holds(data, digests[i].offset, sizeof(Digest))) return oru::kHeaderTooShort;
    info.patch_digests[i] = DigestAt(data, digests[i].offset);
    info.patch_digest_mask |= 1 << i;
  }
  return 0;
}

}  // namespace

namespace subcontainer {

int32_t check_start(Bytes header) {
  if (header.size() < kLeastSize) return oru::kHeaderTooShort;
  return Word(header, 0) == kMagic ? 0 : oru::kNoPackage;
}

int32_t check_whole(Bytes header) {
  if (const int32_t error = check_start(header); error < 0) return error;
  return Holds(header, Long(header, 0x20), Word(header, 0x1c)) ? 0 : oru::kHeaderTooShort;
}

int32_t set_content_info(Bytes header, KroYnDrmContentInfo& info) {
  if (header.size() < kFixedSize) return oru::kHeaderTooShort;
  const uint32_t flags = Word(header, 0x4) >> 16;
  info = {};
  base::CopyPadded(info.content_id, base::AsText(header.subspan(0x40, sizeof info.content_id)));
  info.category = Word(header, 0x70);
  info.type = Word(header, 0x74);
  info.content_flags = Word(header, 0x78) | ((flags & 1 << 15) != 0 ? 1u << 31 : 1u << 27);
  info.entry_count = Word(header, 0x10);
  info.first_count = Word(header, 0x400);
  info.second_count = Word(header, 0x404);
  info.value_7c = Word(header, 0x7c);
  info.header_end = Word(header, 0x1c) + Word(header, 0x24);
  info.value_438 = Word(header, 0x438);
  info.value_43c = Word(header, 0x43c);
  info.value_408 = Long(header, 0x408);
  info.value_410 = Long(header, 0x410);
  info.value_418 = Long(header, 0x418);
  info.value_420 = Long(header, 0x420);
  info.value_428 = Long(header, 0x428);
  info.body_offset = Long(header, 0x20);
  info.body_size = Long(header, 0x28);
  info.package_size = PackageSize(info, Long(header, 0x430));
  info.header_flag_8 = (flags & 1 << 8) != 0;
  info.attributes = ((info.content_flags & info.kHasAttribute) != 0) << 16 | info.header_flag_8;
  info.digest_160 = DigestAt(header, 0x160);
  info.digest_440 = DigestAt(header, 0x440);
  info.digest_460 = DigestAt(header, 0x460);
  info.package_digest = DigestAt(header, 0xfe0);
  return 0;
}

int32_t find_entry(Bytes header, uint32_t id, Entry& entry) {
  if (const int32_t error = check_whole(header); error < 0) return error;
  base::ByteReader reader = From(header, Word(header, 0x18));
  const Bytes table = reader.Block(Word(header, 0x10) * kEntrySize);
  if (!reader.ok()) return oru::kHeaderTooShort;
  const std::optional<size_t> index = IndexOf(table, id);
  if (!index) return oru::kEntryMissing;

  const Bytes record = table.subspan(*index * kEntrySize, kEntrySize);
  const uint32_t flags = Word(record, 12);
  const uint32_t alignment_bits = (flags & 0x3f) + 4;
  // The first entry's data consists of the digests of all entries.
  const bool has_digest =
      Holds(header, uint64_t{Word(table, 16)} + *index * sizeof(Digest), sizeof(Digest));
  if (!has_digest || alignment_bits > 32) return oru::kHeaderTooShort;
  const uint64_t padding = (uint64_t{1} << alignment_bits) - 1;
  entry = {.offset = Word(record, 16),
           .size = Word(record, 20),
           .aligned_size = (Word(record, 20) + padding) & ~padding};
  if (Word(record, 8) >> 31 == 0) return 0;
  // The entry is encrypted, and this processor has no key.
  return (flags >> 12 & 0xf) != 3 || IndexOf(table, kKeyEntry) ? oru::kEntryUnusable
                                                               : oru::kEntryMissing;
}

}  // namespace subcontainer

int32_t kroYnDrmContentGetPatchInfo(KroYnDrmContentInfo* info, const void* bytes, size_t length) {
  if (info == nullptr || bytes == nullptr) return oru::kNoHeaderData;
  const Bytes header(static_cast<const uint8_t*>(bytes), length);
  subcontainer::Entry entry;
  int32_t result = subcontainer::check_whole(header);
  if (result == 0) result = subcontainer::set_content_info(header, *info);
  if (result == 0) result = subcontainer::find_entry(header, kPatchEntry, entry);
  if (result < 0) return result;
  if (!Holds(header, entry.offset, entry.aligned_size)) return oru::kHeaderTooShort;

  const Bytes data = header.subspan(entry.offset, entry.aligned_size);
  base::ByteReader reader(data);
  if (reader.Big<uint16_t>() != 0xd256) return oru::kBadPatchMagic;
  if (reader.Big<uint8_t>() == 0) return oru::kBadPatchVersion;
  return TakePatchDigests(data, *info);
}
