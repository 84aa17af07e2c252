// The settings file, as its writer makes it and this process reads it. Numbers are little-endian.
//
//   Header
//   Record, one for each setting
//   the values of the text and binary settings, in the order of their records
//
// A file is plain or scrambled; its first word tells. In a scrambled file the header, each record
// and each value is scrambled by itself and carries a digest, and a value is stored as its digest,
// its bytes, and zeros up to a multiple of 4. In a plain file the digests are not used and a value
// is stored as it is.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "system/regmgr/settings.h"

namespace settings_file {

struct Header {
  uint32_t version;
  uint32_t record_count;
  uint32_t data_size;  // of all values as stored
  uint32_t digest;
  uint8_t reserved[16];
};

struct Record {
  uint32_t id;
  SettingType type;
  uint16_t size;  // of the value, a text's with its zero byte
  uint16_t reserved;
  uint16_t digest;
  uint32_t value;  // an integer itself; of others the offset in the reader's data area
};

// What a reader has room for. A value ends before the data area's last byte.
constexpr size_t kMaxRecords = 500;
constexpr size_t kDataAreaSize = 12288;

using DataDigest = uint32_t;

// Whether a file that begins with this word is plain.
constexpr bool IsPlain(uint32_t first_word) {
  return first_word >= 0x00080000 && first_word <= 0x00091520;
}

constexpr size_t StoredSize(size_t value_size, bool plain) {
  if (plain || value_size == 0) return value_size;
  return sizeof(DataDigest) + (value_size + 3) / 4 * 4;
}

// Scrambles a header, a record or a stored value, or undoes it.
void Scramble(std::span<uint8_t> unit);

// Digest fields hold as many of the low-order bytes as they have room for. A header's or a record's
// digest covers all of it, with the digest field zero.
uint64_t Digest(std::span<const uint8_t> bytes);

template <typename Unit>
std::span<uint8_t, sizeof(Unit)> BytesOf(Unit& unit) {
  return std::span<uint8_t, sizeof(Unit)>(reinterpret_cast<uint8_t*>(&unit), sizeof(Unit));
}

}  // namespace settings_file
