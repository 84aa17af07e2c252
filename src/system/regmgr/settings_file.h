// The format of the settings file /user/settings/system.ryx. Numbers are little-endian.
//
//   Header
//   Record, one for each setting
//   the values of the text and binary settings, in the order of their records
//
// A file is either plain or scrambled (IsPlain tells which). In a plain file a value is stored as
// it is, and the digests are not used. In a scrambled file the header, each record and each value
// has a digest, so that the reader notices damage. There, a value is stored as its digest, its
// bytes, and zeros up to a multiple of 4. Finally, Scramble changes the bytes of the header, of
// each record and of each stored value.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "system/regmgr/settings.h"

namespace settings_file {

struct Header {
  uint32_t version;
  uint32_t record_count;
  uint32_t data_size;  // how many bytes all texts and binary values take in the file
  uint32_t digest;
  uint8_t reserved[16];
};

// Describes one setting.
struct Record {
  uint32_t id;
  SettingType type;
  uint16_t size;  // how many bytes the value has, with the zero byte at the end of a text
  uint16_t reserved;
  uint16_t digest;
  // The value of an integer. For a text or a binary value: the place in the reader's data area to
  // which the reader copies it.
  uint32_t value;
};

// A reader uses only this many records and ignores the others.
constexpr size_t kMaxRecords = 500;

// The size of the reader's data area, which holds all texts and binary values. None of them may
// reach its last byte.
constexpr size_t kDataAreaSize = 12288;

// The digest before a value in a scrambled file.
using DataDigest = uint32_t;

// Returns whether a file that begins with these four bytes is plain.
constexpr bool IsPlain(uint32_t first_word) {
  return first_word >= 0x00080000 && first_word <= 0x00091520;
}

// Returns how many bytes a text or binary value takes in the file.
constexpr size_t StoredSize(size_t value_size, bool plain) {
  if (plain || value_size == 0) return value_size;
  return sizeof(DataDigest) + (value_size + 3) / 4 * 4;
}

// Scrambles a header, a record or a stored value. Called again, it restores the bytes.
void Scramble(std::span<uint8_t> unit);

// Returns the digest of these bytes. A digest in the file is shorter: it has only the low-order
// bytes. The digest of a header or a record covers all its fields, with the digest field set to 0.
uint64_t Digest(std::span<const uint8_t> bytes);

// Returns the memory of a header, a record or a digest as bytes.
template <typename Unit>
std::span<uint8_t, sizeof(Unit)> BytesOf(Unit& unit) {
  return std::span<uint8_t, sizeof(Unit)>(reinterpret_cast<uint8_t*>(&unit), sizeof(Unit));
}

}  // namespace settings_file
