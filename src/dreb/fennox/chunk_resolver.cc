// The table, little-endian:
//
//   0x00  "fnox"
//   0x0A  16 bits each: how many chunks, micro-chunks, scenarios
//   0x10  32 bits: the table's size; 16 bits each: the default scenario, attributes (bit 0: nested)
//   0xC0  for each Region its offset and size, 32 bits each
//
//   chunk         flags (bit 7 valid, 8-11 layer, 12-15 image), required locus; at 0x0E how many
//                 micro-chunks it has, its language mask, the offsets of its list of micro-chunk
//                 ids and of its label
//   micro-chunk   64 bits with the offset in the low 48 and the image in the top 4;
//                 64 bits with the length in the low 48
//   scenario      type; at 0x14 how many chunks the game starts with, how many there are in all,
//                 the offsets of its list of chunk ids and of its label
#include "dreb/fennox/chunk_resolver.h"

#include <algorithm>

#include "base/byte_reader.h"
#include "base/bytes.h"
#include "common_lib/frame/no_memory.h"

namespace oru {
namespace {

enum Region {
  kChunks,
  kMchunkIds,
  kChunkLabels,
  kMchunks,
  kScenarios,
  kChunkIds,
  kScenarioLabels,
  kInnerMchunks,
  kRegionCount
};

constexpr size_t kHeaderSize = 256;
constexpr uint32_t kAny = UINT32_MAX;
constexpr uint32_t kLargestRegion[kRegionCount] = {32'000, kAny, 16'000, 128'000,
                                                   1'024,  kAny, kAny,   128'000};

template <typename T>
int32_t Pick(const oruvector<T>& all, uint16_t id, T& one) {
  if (id >= all.size()) return kFennoxNotFound;
  one = all[id];
  return 0;
}

}  // namespace

class OruFennoxChunkResolver::Table {
 public:
  explicit Table(std::span<const uint8_t> bytes) : bytes_(bytes) {
    base::ByteReader header = From(0x0a);
    chunk_count = header.Little<uint16_t>();
    mchunk_count = header.Little<uint16_t>();
    scenario_count = header.Little<uint16_t>();
    size_ = header.Little<uint32_t>();
    default_scenario = header.Little<uint16_t>();
    nested = (header.Little<uint16_t>() & 1) != 0;
    base::ByteReader directory = From(0xc0);
    for (Place& place : regions_)
      place = {directory.Little<uint32_t>(), directory.Little<uint32_t>()};
  }

  int32_t Check() const {
    bool good = bytes_.size() >= kHeaderSize && chunk_count >= 1 && chunk_count <= kMostChunks &&
                mchunk_count >= 1 && mchunk_count <= 8000 && scenario_count >= 1 &&
                scenario_count <= 32;
    for (size_t i = 0; i < kRegionCount; ++i) {
      good &= regions_[i].offset <= size_ && regions_[i].size <= kLargestRegion[i];
    }
    if (!good) return kFennoxBadTable;
    return base::AsText(bytes_).starts_with("fnox") ? 0 : kNotSupported;
  }

  base::ByteReader In(Region region, uint64_t offset = 0) const {
    return From(regions_[region].offset + offset);
  }

  // Takes the offsets of a list and of a label from `record`, and reads the list.
  bool ReadList(base::ByteReader& record, Region lists, Region labels, uint16_t count,
                OruFennoxIdList& ids) const {
    const uint32_t offset = record.Little<uint32_t>();
    if (offset > regions_[lists].size || record.Little<uint32_t>() > regions_[labels].size)
      return false;
    base::ByteReader list = In(lists, offset);
    if (!list.ok() || list.left() < count * sizeof(uint16_t)) return false;
    ids.resize(count);
    for (uint16_t& id : ids) id = list.Little<uint16_t>();
    return true;
  }

  int32_t ReadMchunks(Region region, OruFennoxMChunkList& list) const {
    constexpr uint64_t kLow48 = (uint64_t{1} << 48) - 1;
    base::ByteReader records = In(region);
    list.reserve(mchunk_count);
    for (uint16_t id = 0; id < mchunk_count; ++id) {
      const auto place = records.Little<uint64_t>();
      list.push_back({id, static_cast<uint8_t>((place >> 60) + 1), place & kLow48,
                      records.Little<uint64_t>() & kLow48});
    }
    return records.ok() ? 0 : kFennoxBadTable;
  }

  uint16_t chunk_count;
  uint16_t mchunk_count;
  uint16_t scenario_count;
  uint16_t default_scenario;
  bool nested;

 private:
  struct Place {
    uint32_t offset;
    uint32_t size;
  };

  base::ByteReader From(uint64_t offset) const {
    base::ByteReader reader(bytes_);
    reader.Block(offset);
    return reader;
  }

  const std::span<const uint8_t> bytes_;
  uint32_t size_;
  Place regions_[kRegionCount];
};

int32_t OruFennoxChunkResolver::Load(OruReader& package, uint64_t offset, uint64_t size) {
  *this = {};
  if (size < kHeaderSize) return kBadArgument;
  OruBuffer table;
  if (table.resize(size) < 0) return kFennoxNoMemory;
  uint64_t count = 0;
  const int32_t result = package.readOffset(table, offset, &count);
  return result < 0 ? result : initialize(std::span(table).first(count));
}

int32_t OruFennoxChunkResolver::initialize(std::span<const uint8_t> bytes) {
  *this = {};
  const Table table(bytes);
  const int32_t outcome = frame::OrNoMemory(kFennoxNoMemory, [&] {
    default_scenario_ = table.default_scenario;
    int32_t result = table.Check();
    if (result == 0) result = readChunks(table);
    if (result == 0) result = table.ReadMchunks(kMchunks, mchunks_);
    if (result == 0 && table.nested) result = table.ReadMchunks(kInnerMchunks, inner_mchunks_);
    return result < 0 ? result : readScenarios(table);
  });
  if (outcome < 0) *this = {};
  return outcome;
}

int32_t OruFennoxChunkResolver::readChunks(const Table& table) {
  base::ByteReader records = table.In(kChunks);
  chunks_.resize(table.chunk_count);
  mchunk_ids_.resize(table.chunk_count);
  for (uint16_t id = 0; id < table.chunk_count; ++id) {
    OruFennoxChunk& chunk = chunks_[id];
    chunk.id = id;
    base::ByteReader record(records.Block(32));
    const auto flags = record.Little<uint16_t>();
    if ((flags & 0x80) == 0) continue;
    chunk.valid = true;
    chunk.layer = flags >> 8 & 0xf;
    chunk.image_number = (flags >> 12) + 1;
    chunk.required_locus = static_cast<int8_t>(record.Little<uint8_t>());
    record.Block(11);
    chunk.mchunk_count = record.Little<uint16_t>();
    chunk.language_mask = record.Little<uint64_t>();
    if (!table.ReadList(record, kMchunkIds, kChunkLabels, chunk.mchunk_count, mchunk_ids_[id])) {
      return kFennoxBadTable;
    }
  }
  return records.ok() ? 0 : kFennoxBadTable;
}

int32_t OruFennoxChunkResolver::readScenarios(const Table& table) {
  base::ByteReader records = table.In(kScenarios);
  scenarios_.resize(table.scenario_count);
  for (Scenario& scenario : scenarios_) {
    base::ByteReader record(records.Block(32));
    if (!records.ok()) return kFennoxBadTable;
    scenario.type = record.Little<uint8_t>();
    record.Block(19);
    scenario.initial_count = record.Little<uint16_t>();
    const auto count = record.Little<uint16_t>();
    if (scenario.initial_count == 0 || scenario.initial_count > count) return kFennoxBadScenario;
    if (!table.ReadList(record, kChunkIds, kScenarioLabels, count, scenario.chunk_ids)) {
      return kFennoxBadTable;
    }
  }
  return 0;
}

uint32_t OruFennoxChunkResolver::GetLayerCount() const {
  uint32_t count = 0;
  for (const OruFennoxChunk& chunk : chunks_) {
    if (chunk.valid) count = std::max(count, chunk.layer + 1);
  }
  return count;
}

int32_t OruFennoxChunkResolver::getDefaultScenarioId(uint16_t& id) const {
  if (default_scenario_ >= scenarios_.size()) return kFennoxNotFound;
  id = default_scenario_;
  return 0;
}

int32_t OruFennoxChunkResolver::getScenarioIdByType(uint8_t type, uint16_t& id) const {
  const auto found = std::ranges::find(scenarios_, type, &Scenario::type);
  if (found == scenarios_.end()) return kFennoxNotFound;
  id = static_cast<uint16_t>(found - scenarios_.begin());
  return 0;
}

int32_t OruFennoxChunkResolver::getScenario(OruFennoxToDoList& list, uint16_t id) const {
  return id < scenarios_.size() ? listChunks(scenarios_[id].chunk_ids, list) : kFennoxNotFound;
}

int32_t OruFennoxChunkResolver::getScenarioForIniChunks(OruFennoxToDoList& list,
                                                        uint16_t id) const {
  if (id >= scenarios_.size()) return kFennoxNotFound;
  return listChunks(std::span(scenarios_[id].chunk_ids).first(scenarios_[id].initial_count), list);
}

int32_t OruFennoxChunkResolver::listChunks(std::span<const uint16_t> ids,
                                           OruFennoxToDoList& list) const {
  list.clear();
  for (const uint16_t id : ids) {
    if (id >= chunks_.size()) return kFennoxNotFound;
    list.push_back({id, chunks_[id].required_locus});
  }
  return 0;
}

int32_t OruFennoxChunkResolver::getChunkInfo(uint16_t id, OruFennoxChunk& chunk) const {
  return Pick(chunks_, id, chunk);
}

int32_t OruFennoxChunkResolver::getMchunkIdList(uint16_t chunk_id, OruFennoxIdList& ids) const {
  if (chunk_id >= chunks_.size() || !chunks_[chunk_id].valid) return kFennoxNotFound;
  ids = mchunk_ids_[chunk_id];
  return 0;
}

int32_t OruFennoxChunkResolver::listMchunks(uint16_t chunk_id, const OruFennoxMChunkList& all,
                                            OruFennoxMChunkList& list) const {
  if (chunk_id >= chunks_.size() || !chunks_[chunk_id].valid) return kFennoxNotFound;
  for (const uint16_t id : mchunk_ids_[chunk_id]) {
    if (id >= all.size()) return kFennoxNotFound;
    list.push_back(all[id]);
  }
  return 0;
}

int32_t OruFennoxChunkResolver::getMchunkList(uint16_t chunk_id, OruFennoxMChunkList& list) const {
  return listMchunks(chunk_id, mchunks_, list);
}

int32_t OruFennoxChunkResolver::getMchunk(uint16_t id, OruFennoxMchunk& mchunk) const {
  return Pick(mchunks_, id, mchunk);
}

int32_t OruFennoxChunkResolver::getInnerMchunkList(uint16_t chunk_id,
                                                   OruFennoxMChunkList& list) const {
  return IsNested() ? listMchunks(chunk_id, inner_mchunks_, list) : kNotSupported;
}

int32_t OruFennoxChunkResolver::getInnerMchunk(uint16_t id, OruFennoxMchunk& mchunk) const {
  return IsNested() ? Pick(inner_mchunks_, id, mchunk) : kNotSupported;
}

int32_t OruFennoxChunkResolver::getInnerLqdImageSize(uint32_t image_number, uint64_t& size) const {
  if (!IsNested()) return kNotSupported;
  size = 0;
  for (const OruFennoxMchunk& mchunk : inner_mchunks_) {
    if (mchunk.image_number == image_number) size = std::max(size, mchunk.offset + mchunk.length);
  }
  return 0;
}

bool OruFennoxChunkResolver::validityCheck(uint64_t size) const {
  const auto fits = [size](const OruFennoxMchunk& each) {
    return each.offset + each.length <= size;
  };
  return std::ranges::all_of(mchunks_, fits) && std::ranges::all_of(inner_mchunks_, fits);
}

int32_t OruFennoxChunkResolver::GetRangeOfLayer(uint8_t layer, uint64_t& offset,
                                                uint64_t& size) const {
  if (layer > 1) return kFennoxBadArgument;
  if (chunks_.empty()) return kFennoxNotFound;
  uint64_t begin = UINT64_MAX;
  uint64_t end = 0;
  for (const OruFennoxChunk& chunk : chunks_) {
    OruFennoxMChunkList list;
    if (chunk.layer != layer || getMchunkList(chunk.id, list) < 0) continue;
    for (const OruFennoxMchunk& mchunk : list) {
      begin = std::min(begin, mchunk.offset);
      end = std::max(end, mchunk.offset + mchunk.length);
    }
  }
  offset = std::min(begin, end);
  size = end - offset;
  return 0;
}

}  // namespace oru
