// A game package of 16 blocks of 65,536 bytes, with its chunk table at 0x4000.
//
// Chunk 0 has the blocks 0 to 3, and chunk 1 has 4 to 6 and 7 to 9. Chunk 2 is not used. Chunk 3
// has 10 to 15, and is only for language 0. There is one scenario, which is an order in which the
// game needs its chunks: 0, 1, 3.
#pragma once

#include <string>

#include "base/byte_writer.h"
#include "system/digest/sha256.h"

constexpr size_t kPackageBlock = 65536;
constexpr char kSampleContentId[] = "XX0000-KXTA00001_00-0000000000000001";

// Returns a writer that writes into `bytes` from `offset` on.
inline base::ByteWriter WriterAt(std::string& bytes, size_t offset) {
  return base::ByteWriter(std::span(bytes).subspan(offset));
}

inline std::string SampleChunkTable() {
  std::string table(0x400, '\0');
  const auto put = [&]<typename T>(size_t offset, std::initializer_list<T> numbers) {
    base::ByteWriter out = WriterAt(table, offset);
    for (const T number : numbers) out.Little<T>(number);
  };
  using U16 = std::initializer_list<uint16_t>;
  using U32 = std::initializer_list<uint32_t>;
  using U64 = std::initializer_list<uint64_t>;
  constexpr uint64_t kAll = UINT64_MAX, kB = kPackageBlock;
  table.replace(0, 4, "fnox");
  put(10, U16{4, 4, 1, 0x400});
  put(0xc0, U32{0x100, 128, 0x180, 8, 0x190, 1, 0x1a0, 64, 0x1e0, 32, 0x200, 6, 0x210, 1});
  put(0x100, U64{0x30080, 1ull << 48, kAll, 0, 0x30080, 2ull << 48, kAll, 2,  //
                 0x30000, 0, 0, 0, 0x30080, 1ull << 48, 1ull << 63, 6});
  put(0x180, U16{0, 1, 2, 3});
  put(0x1a0, U64{0, 4 * kB, 4 * kB, 3 * kB, 7 * kB, 3 * kB, 10 * kB, 6 * kB});
  put(0x1e0 + 20, U16{1, 3});
  put(0x200, U16{0, 1, 3});
  return table;
}

inline std::string SamplePackage() {
  std::string package(16 * kPackageBlock, '\0');
  for (uint32_t i = 0x5000 / 32; i < package.size() / 32; ++i) {
    kroSha256Digest(&i, sizeof i, reinterpret_cast<uint8_t*>(&package[32 * i]));
  }
  const auto put = [&](size_t offset, std::initializer_list<uint32_t> words) {
    base::ByteWriter out = WriterAt(package, offset);
    for (const uint32_t word : words) out.Big<uint32_t>(word);
  };
  constexpr uint32_t kSize = 16 * kPackageBlock;
  put(0, {0x7f434e54, 0, 0, 0, 1, 0, 0x2000, 0, 0, 0x2000, 0, kSize - 0x2000});
  WriterAt(package, 0x40).Text(kSampleContentId);
  put(0x70, {15, 26});
  put(0x400, {1, 1, 0, 0, 0, kSize / 2, 0, kSize / 2, 0, 0, 0, 0, 0, kSize});
  for (char i = 0; i < 32; ++i) package[0xfe0 + i] = i;
  put(0x2000, {0x1001, 0, 0, 0, 0x4000, 0x400});
  return package.replace(0x4000, 0x400, SampleChunkTable());
}

// Returns the sample package with more blocks at its end. All of them differ, and belong to chunk
// 3.
inline std::string LargeSamplePackage(uint64_t blocks) {
  std::string package = SamplePackage();
  const std::string last = package.substr(15 * kPackageBlock);
  package.reserve(blocks * kPackageBlock);
  for (uint64_t block = 16; block < blocks; ++block) {
    WriterAt(package += last, block * kPackageBlock).Big<uint64_t>(block);
  }
  WriterAt(package, 0x28).Big<uint64_t>(package.size() - 0x2000);
  WriterAt(package, 0x430).Big<uint64_t>(package.size());
  WriterAt(package, 0x4000 + 0x1d8).Little<uint64_t>(package.size() - 10 * kPackageBlock);
  return package;
}
