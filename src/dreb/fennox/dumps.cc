#include <cinttypes>
#include <cstdio>

#include "dreb/fennox/fennox_ut.h"

namespace oru {
namespace {

void Dump(const char* name, const auto& list, auto print) {
  printf("===== %s (size=%zu) ====\n", name, list.size());
  int index = 0;
  for (const auto& element : list) print(index++, element);
  printf("===== %s (end) ====\n", name);
}

}  // namespace

void OruFennoxUT::dump(const OruFennoxToDoList& list) {
  Dump("OruFennoxToDoList", list, [](int index, const KroFennoxToDo& entry) {
    printf(" +- todo[%d] : id=%d, locus=%d\n", index, entry.chunk_id, entry.locus);
  });
}

void OruFennoxUT::dump(const OruFennoxChunkList& list) {
  Dump("OruFennoxChunkList", list, [](int index, const OruFennoxChunk& chunk) {
    printf(" +- chunk[%d] : id=%d, valid=%d, language=0x%016" PRIX64 ", reqLocus=%d\n", index,
           chunk.id, chunk.valid, chunk.language_mask, chunk.required_locus);
  });
}

void OruFennoxUT::dump(const OruFennoxLocusList& list) {
  Dump("OruFennoxLocusList", list, [](int index, int8_t locus) {
    printf(" +- status[%d] : id=%d, locus=%d\n", index, index, locus);
  });
}

void OruFennoxUT::dump(const OruFennoxMChunkList& list) {
  Dump("OruFennoxMChunkList", list, [](int, const OruFennoxMchunk& mchunk) {
    printf(" +- mchunk[%4u] : image_no=%u, offset=0x%16" PRIx64 ", length=0x%16" PRIx64 "\n",
           mchunk.id, mchunk.image_number, mchunk.offset, mchunk.length);
  });
}

}  // namespace oru
