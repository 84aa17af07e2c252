#include <cinttypes>

#include "dreb/fennox/fennox_ut.h"
#include "platform/log.h"

namespace oru {
namespace {

void Dump(const char* name, const auto& list, auto print) {
  platform::Log("===== %s (size=%zu) ====\n", name, list.size());
  int index = 0;
  for (const auto& element : list) print(index++, element);
  platform::Log("===== %s (end) ====\n", name);
}

}  // namespace

void OruFennoxUT::dump(const OruFennoxToDoList& list) {
  Dump("OruFennoxToDoList", list, [](int index, const KroFennoxToDo& entry) {
    platform::Log(" +- todo[%d] : id=%d, locus=%d\n", index, entry.chunk_id, entry.locus);
  });
}

void OruFennoxUT::dump(const OruFennoxChunkList& list) {
  Dump("OruFennoxChunkList", list, [](int index, const OruFennoxChunk& chunk) {
    platform::Log(" +- chunk[%d] : id=%d, valid=%d, language=0x%016" PRIX64 ", reqLocus=%d\n",
                  index, chunk.id, chunk.valid, chunk.language_mask, chunk.required_locus);
  });
}

void OruFennoxUT::dump(const OruFennoxLocusList& list) {
  Dump("OruFennoxLocusList", list, [](int index, int8_t locus) {
    platform::Log(" +- status[%d] : id=%d, locus=%d\n", index, index, locus);
  });
}

void OruFennoxUT::dump(const OruFennoxMChunkList& list) {
  Dump("OruFennoxMChunkList", list, [](int, const OruFennoxMchunk& mchunk) {
    platform::Log(" +- mchunk[%4u] : image_no=%u, offset=0x%16" PRIx64 ", length=0x%16" PRIx64 "\n",
                  mchunk.id, mchunk.image_number, mchunk.offset, mchunk.length);
  });
}

}  // namespace oru
