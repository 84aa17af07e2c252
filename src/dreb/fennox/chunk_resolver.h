// A package's table of chunks and scenarios; its format stands in chunk_resolver.cc. Once loaded it
// is only read, by any threads. Results: fennox_error.h; an id that the table doesn't know gives
// kFennoxNotFound.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "dreb/base/reader.h"
#include "dreb/fennox/chunk.h"
#include "dreb/fennox/fennox_error.h"

namespace oru {

class OruFennoxChunkResolver {
 public:
  // Both replace what was loaded; after a failure nothing is. kNotSupported for what is no table.
  int32_t Load(OruReader& package, uint64_t offset, uint64_t size);
  int32_t initialize(std::span<const uint8_t> table);

  uint32_t getChunkCount() const { return chunks_.size(); }
  uint32_t getMchunkCount() const { return mchunks_.size(); }
  uint32_t getScenarioCount() const { return scenarios_.size(); }
  uint32_t GetLayerCount() const;
  const OruFennoxChunkList& getChunkList() const { return chunks_; }

  int32_t getDefaultScenarioId(uint16_t& id) const;
  int32_t getScenarioIdByType(uint8_t type, uint16_t& id) const;
  // Its chunks in order, each with its required locus: all, or those that the game starts with.
  int32_t getScenario(OruFennoxToDoList& list, uint16_t id) const;
  int32_t getScenarioForIniChunks(OruFennoxToDoList& list, uint16_t id) const;
  // Labels are not kept.
  int32_t findChunkIdByLabel(std::string_view, uint16_t&) const { return kFennoxNotFound; }
  int32_t findScenarioIdByLabel(std::string_view, uint16_t&) const { return kFennoxNotFound; }

  int32_t getChunkInfo(uint16_t id, OruFennoxChunk& chunk) const;
  // A chunk that is not valid has no list. The lists of micro-chunks are appended to.
  int32_t getMchunkIdList(uint16_t chunk_id, OruFennoxIdList& ids) const;
  int32_t getMchunkList(uint16_t chunk_id, OruFennoxMChunkList& list) const;
  int32_t getMchunk(uint16_t id, OruFennoxMchunk& mchunk) const;

  // The same in the image that a nested package holds; kNotSupported for any other.
  bool IsNested() const { return !inner_mchunks_.empty(); }
  int32_t getInnerMchunkList(uint16_t chunk_id, OruFennoxMChunkList& list) const;
  int32_t getInnerMchunk(uint16_t id, OruFennoxMchunk& mchunk) const;
  int32_t getInnerLqdImageSize(uint32_t image_number, uint64_t& size) const;

  // Whether all micro-chunks lie in a package of that size.
  bool validityCheck(uint64_t size) const;
  // Of a disc's layer 0 or 1; both are 0 for one without chunks.
  int32_t GetRangeOfLayer(uint8_t layer, uint64_t& offset, uint64_t& size) const;

 private:
  class Table;

  struct Scenario {
    uint8_t type;
    OruFennoxIdList chunk_ids;
    uint32_t initial_count;
  };

  int32_t ReadChunks(const Table& table);
  int32_t ReadScenarios(const Table& table);
  int32_t ListChunks(std::span<const uint16_t> ids, OruFennoxToDoList& list) const;
  int32_t ListMchunks(uint16_t chunk_id, const OruFennoxMChunkList& all,
                      OruFennoxMChunkList& list) const;

  OruFennoxChunkList chunks_;
  oruvector<OruFennoxIdList> mchunk_ids_;  // by chunk id
  OruFennoxMChunkList mchunks_;
  OruFennoxMChunkList inner_mchunks_;
  oruvector<Scenario> scenarios_;
  uint16_t default_scenario_ = 0;
};

}  // namespace oru
