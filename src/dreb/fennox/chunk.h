// The parts of a package that is played while it is installed.
//
// The package consists of chunks. A chunk is what a game asks for, such as a level. It consists of
// micro-chunks. Each of these is a range of bytes that consists of whole blocks.
#pragma once

#include <cstdint>

#include "dreb/base/heap.h"

// An entry of a to-do list: a chunk that the game wants, and the locus that it should reach.
struct KroFennoxToDo {
  uint16_t chunk_id;
  int8_t locus;  // an OruFennoxLocus
  uint8_t reserved = 0;

  bool operator==(const KroFennoxToDo& other) const {
    return chunk_id == other.chunk_id && locus == other.locus;
  }
};
static_assert(sizeof(KroFennoxToDo) == 4);

namespace oru {

constexpr uint32_t kFennoxBlockSize = 65536;
constexpr size_t kMostChunks = 1000;

// Where a chunk is. A higher number means that the game can read it faster.
enum OruFennoxLocus : int8_t {
  ORU_FENNOX_LOCUS_NOT_DOWNLOADED = 0,
  ORU_FENNOX_LOCUS_LOCAL_SLOW = 2,  // on the game disc, for example
  ORU_FENNOX_LOCUS_LOCAL_FAST = 3,  // completely on the hard disk
};

// A chunk's entry in the package's table. If `valid` is false, only the id has a meaning.
struct OruFennoxChunk {
  uint16_t id = 0;
  uint64_t language_mask = 0;  // language n is bit 63 - n
  uint32_t image_number = 0;
  uint32_t layer = 0;
  uint32_t mchunk_count = 0;
  int8_t required_locus = 0;
  bool valid = false;
};

// A micro-chunk: a range of bytes in the package. Offset and length have at most 48 bits, so their
// sum can't overflow.
struct OruFennoxMchunk {
  uint16_t id;
  uint8_t image_number;
  uint64_t offset;
  uint64_t length;
};

using OruFennoxIdList = oruvector<uint16_t>;
using OruFennoxToDoList = oruvector<KroFennoxToDo>;
// The chunk with id n is element n.
using OruFennoxChunkList = oruvector<OruFennoxChunk>;
// The locus of the chunk with id n is element n.
using OruFennoxLocusList = oruvector<int8_t>;
using OruFennoxMChunkList = oruvector<OruFennoxMchunk>;

}  // namespace oru
