// The header of a content package. Numbers are big-endian. Error codes are in package_error.h.
//
//   0x000  7F "CNT"; 16 bits of flags          0x070  category; type; content flags; a value
//   0x010  entry count                         0x160  a digest
//   0x018  the entry table's offset; a length  0x400  two counts; five values of 64 bits; the size;
//   0x020  body offset and size, 64 bits each         two values; two digests
//   0x040  content id, in 48 bytes             0xFE0  the package's digest
//
// An entry of the table has 32 bytes: its id, at 8 two words of flags, then the offset and the size
// of its data.
//
// The data of entry 0x80 identifies the package that a patch belongs to. It begins with D2 56 and a
// version. The word at 0x1E shows which digests there are: the package's own at 0x20, that of the
// package to patch at 0x140, and a third one at 0x160.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// The values of the header. Those without a known meaning are named after their offset.
struct KroYnDrmContentInfo {
  using Digest = std::array<uint8_t, 32>;
  enum Type : uint32_t { kGame = 26, kAddOn = 27, kAddOnWithoutData = 28 };
  enum ContentFlag : uint32_t {
    kHasSize = 1 << 25,
    kHasAttribute = 1 << 26,
    kPatchOfPatch = 1 << 28,
    kPatch = 1 << 30,
  };

  char content_id[48];
  uint32_t category;
  uint32_t type;
  uint32_t content_flags;  // plus bit 31 if the header's flags have bit 15, otherwise bit 27
  uint32_t entry_count;
  uint32_t first_count;
  uint32_t second_count;
  uint32_t value_7c;
  uint32_t header_end;
  uint64_t package_size;
  uint32_t value_438;
  uint32_t value_43c;
  uint64_t value_420;
  uint64_t value_428;
  uint64_t value_410;
  uint64_t value_418;
  uint64_t value_408;
  uint64_t body_offset;
  uint64_t body_size;
  bool header_flag_8;
  uint32_t attributes;  // bit 16: kHasAttribute; bit 0: `header_flag_8`
  Digest digest_160;
  Digest digest_440;
  Digest digest_460;
  Digest package_digest;
  uint32_t patch_digest_mask;  // which of the next ones kroYnDrmContentGetPatchInfo has found
  Digest patch_digests[3];
};

// Reads the header, and the digests that identify the package that a patch belongs to.
int32_t kroYnDrmContentGetPatchInfo(KroYnDrmContentInfo* info, const void* bytes, size_t length);

namespace subcontainer {

// The position of an entry's data in the package.
struct Entry {
  uint64_t offset;
  uint64_t size;
  uint64_t aligned_size;
};

// Checks that `header` begins as a package does, and that it is long enough for set_content_info.
int32_t check_start(std::span<const uint8_t> header);
// Checks the same as check_start, and that `header` has all bytes up to the package's body.
int32_t check_whole(std::span<const uint8_t> header);
// Reads the header's fixed part.
int32_t set_content_info(std::span<const uint8_t> header, KroYnDrmContentInfo& info);
// Finds the first entry with that id.
int32_t find_entry(std::span<const uint8_t> header, uint32_t id, Entry& entry);

}  // namespace subcontainer
