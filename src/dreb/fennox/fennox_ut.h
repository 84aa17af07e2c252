// What all play-while-installing activities share. Results are 0 or negative; those of contexts,
// readers, tables and bitmaps pass through.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/cancel.h"
#include "dreb/fennox/context.h"
#include "dreb/task_types/task_progress.h"

namespace oru {

struct OruPkgInformation;

class OruFennoxUT {
 public:
  // Transfers a chunk's missing blocks, counts them in `progress` and tells the listener of each.
  // A stop by the token or by TrySuspend flushes the context. kBadData for a micro-chunk that is
  // not of whole blocks, kBadArgument for one beyond the package, kShortBlock for a source that
  // ends.
  static int32_t TransferChunk(const KroFennoxToDo& entry, const OruCancel& cancel,
                               OruBuffer& buffer, IOruFennoxContext& context,
                               OruTaskProgressEx& progress, IOruTaskProgressListener& listener);
  // Does so, and raises the chunk's locus, until the engine has nothing left to do. Only that end
  // is told with TransferEnded. With two contexts each chunk goes through both, as two items.
  static int32_t DoFennox(OruFennox& engine, const OruCancel& cancel, IOruFennoxContext& context,
                          IOruTaskProgressListener& listener);
  static int32_t DoFennox(OruFennox& engine, const OruCancel& cancel, IOruFennoxContext& first,
                          IOruFennoxContext& second, IOruTaskProgressListener& listener);

  // The bytes of these chunks, and those of them that are there. A block that several share counts
  // once. The third form takes the ids that are in both lists.
  static int32_t ReflectProgress(const OruFennoxIdList& ids, const OruFennoxChunkResolver& resolver,
                                 const OruFennoxBitmap& bitmap, uint64_t& installed,
                                 uint64_t& total);
  static int32_t ReflectProgress(const OruFennoxToDoList& to_do,
                                 const OruFennoxChunkResolver& resolver,
                                 const OruFennoxBitmap& bitmap, uint64_t& installed,
                                 uint64_t& total);
  static int32_t ReflectProgress(const OruFennoxIdList& ids, const OruFennoxToDoList& to_do,
                                 const OruFennoxChunkResolver& resolver,
                                 const OruFennoxBitmap& bitmap, uint64_t& installed,
                                 uint64_t& total);
  static uint64_t SumLength(const OruFennoxMChunkList& list);

  // The lower of both for each chunk. The patch has no chunks, or at least as many.
  static int32_t MergeChunkStatus(const OruFennoxLocusList& app, const OruFennoxLocusList& patch,
                                  OruFennoxLocusList& merged);
  // 3 for each chunk whose blocks are all there, else `initial`.
  static int32_t GenerateChunkStatusFromBitmap(const OruFennoxBitmap& bitmap,
                                               const OruFennoxChunkResolver& resolver,
                                               int8_t initial, OruFennoxLocusList& status);

  // 0 for what is no language.
  static uint64_t getLanguageBit(int32_t language);
  static uint64_t getSystemLanguageBit();
  // The default one for an empty label; any other label is its number, which is not checked.
  static int32_t GetScenarioId(const orustring& label, const OruFennoxChunkResolver& resolver,
                               uint16_t& id);

  // The header and the table of the game's package at `path`.
  static int32_t LoadPackage(const orustring& path, OruPkgInformation& info,
                             OruFennoxChunkResolver& resolver, const OruCancel* cancel);
  // Of a title's installed game; of its installed patch, which has the game's table too.
  static int32_t LoadChunkResolver(std::string_view title_id, OruFennoxChunkResolver& resolver,
                                   const OruCancel* cancel);
  static int32_t LoadChunkResolver(std::string_view title_id, OruFennoxChunkResolver& resolver,
                                   OruFennoxChunkResolver& second, const OruCancel* cancel);
  static int32_t LoadAppFennoxBitmap(std::string_view title_id, OruFennoxBitmap& bitmap,
                                     const OruCancel*);
  static int32_t LoadPatchFennoxBitmap(std::string_view title_id, OruFennoxBitmap& bitmap,
                                       const OruCancel*);

  static void dump(const OruFennoxToDoList& list);
  static void dump(const OruFennoxChunkList& list);
  static void dump(const OruFennoxLocusList& list);
  static void dump(const OruFennoxMChunkList& list);
};

}  // namespace oru
