#include "system/regmgr/settings_file.h"

#include <array>
#include <bit>

namespace settings_file {
namespace {

static_assert(std::endian::native == std::endian::little);
static_assert(sizeof(Header) == 32 && sizeof(Record) == 16);

using Key = std::array<uint8_t, 8>;

// The first four bytes of a file tell whether it is scrambled. The third and the fourth byte of
// this table change them so much that a single damaged byte can't make a scrambled file look plain,
// or a plain one scrambled.
constexpr Key kScrambleTable = {0x9d, 0x27, 0xe4, 0x5b, 0x70, 0xc6, 0x1a, 0xb3};
constexpr Key kDigestSeed = {0x52, 0xf1, 0x0e, 0x8b, 0xc7, 0x3d, 0x69, 0xa4};

// Adds bytes to a digest, by the algorithm FNV-1a. If a single byte of a file changes, the lowest
// byte of the digest always changes too. Such damage is therefore always noticed, however short the
// stored digest is.
uint64_t Add(uint64_t digest, std::span<const uint8_t> bytes) {
  for (uint8_t byte : bytes) digest = (digest ^ byte) * 0x100000001b3;
  return digest;
}

}  // namespace

void Scramble(std::span<uint8_t> unit) {
  for (size_t i = 0; i < unit.size(); ++i) unit[i] ^= kScrambleTable[i % kScrambleTable.size()];
}

uint64_t Digest(std::span<const uint8_t> bytes) {
  constexpr uint64_t kStart = 0xcbf29ce484222325;
  return Add(Add(kStart, kDigestSeed), bytes);
}

}  // namespace settings_file
