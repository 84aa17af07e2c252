// A package's table of chunks and scenarios. A scenario is an order in which the chunks are needed.
// chunk_resolver.cc describes the table's format.
//
// Once the table is loaded, any number of threads may read it at the same time. Error codes are in
// fennox_error.h. If an id isn't in the table, the result is kFennoxNotFound.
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
  // Loads the table from a package, and drops any older one. Returns kFennoxBadTable or
  // kFennoxBadScenario if the table's numbers are impossible, and kNotSupported if only its mark
  // "fnox" is missing. After a failure nothing is loaded.
  int32_t Load(OruReader& package, uint64_t offset, uint64_t size);
  // Loads the table from memory, in the same way.
  int32_t initialize(std::span<const uint8_t> table);

  uint32_t getChunkCount() const { return chunks_.size(); }
  uint32_t getMchunkCount() const { return mchunks_.size(); }
  uint32_t getScenarioCount() const { return scenarios_.size(); }
  uint32_t GetLayerCount() const;
  const OruFennoxChunkList& getChunkList() const { return chunks_; }

  int32_t getDefaultScenarioId(uint16_t& id) const;
  int32_t getScenarioIdByType(uint8_t type, uint16_t& id) const;
  // Lists all chunks of a scenario in its order, each with its required locus.
  int32_t getScenario(OruFennoxToDoList& list, uint16_t id) const;
  // Lists the chunks of a scenario without which the game can't start.
  int32_t getScenarioForIniChunks(OruFennoxToDoList& list, uint16_t id) const;
  // Never finds a chunk, because the labels aren't loaded.
  int32_t findChunkIdByLabel(std::string_view, uint16_t&) const { return kFennoxNotFound; }
  // Never finds a scenario, because the labels aren't loaded.
  int32_t findScenarioIdByLabel(std::string_view, uint16_t&) const { return kFennoxNotFound; }

  int32_t getChunkInfo(uint16_t id, OruFennoxChunk& chunk) const;
  // Lists the ids of a chunk's micro-chunks. Returns kFennoxNotFound if the chunk isn't valid.
  int32_t getMchunkIdList(uint16_t chunk_id, OruFennoxIdList& ids) const;
  // Appends a chunk's micro-chunks to `list`. Returns kFennoxNotFound if the chunk isn't valid.
  int32_t getMchunkList(uint16_t chunk_id, OruFennoxMChunkList& list) const;
  int32_t getMchunk(uint16_t id, OruFennoxMchunk& mchunk) const;

  // Returns whether the package contains an image of another package, which has micro-chunks too.
  bool IsNested() const { return !inner_mchunks_.empty(); }
  // Appends a chunk's micro-chunks in the inner image. Returns kNotSupported if there is none.
  int32_t getInnerMchunkList(uint16_t chunk_id, OruFennoxMChunkList& list) const;
  // Reads a micro-chunk of the inner image. Returns kNotSupported if there is no such image.
  int32_t getInnerMchunk(uint16_t id, OruFennoxMchunk& mchunk) const;
  // Calculates the size of an inner image. Returns kNotSupported if there is none.
  int32_t getInnerLqdImageSize(uint32_t image_number, uint64_t& size) const;

  // Returns whether all micro-chunks fit into a package of that size.
  bool validityCheck(uint64_t size) const;
  // Finds the range of the package that contains the chunks of one layer of the disc. `layer` is 0
  // or 1. If it has no chunks, `offset` and `size` become 0.
  int32_t GetRangeOfLayer(uint8_t layer, uint64_t& offset, uint64_t& size) const;

 private:
  class Table;

  struct Scenario {
    uint8_t type;
    OruFennoxIdList chunk_ids;
    uint32_t initial_count;
  };

  int32_t readChunks(const Table& table);
  int32_t readScenarios(const Table& table);
  int32_t listChunks(std::span<const uint16_t> ids, OruFennoxToDoList& list) const;
  int32_t listMchunks(uint16_t chunk_id, const OruFennoxMChunkList& all,
                      OruFennoxMChunkList& list) const;

  OruFennoxChunkList chunks_;
  oruvector<OruFennoxIdList> mchunk_ids_;  // element n belongs to the chunk with id n
  OruFennoxMChunkList mchunks_;
  OruFennoxMChunkList inner_mchunks_;
  oruvector<Scenario> scenarios_;
  uint16_t default_scenario_ = 0;
};

}  // namespace oru
