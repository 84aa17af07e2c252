// What all play-while-installing activities share: the transfer loop, and functions for packages,
// chunks and bitmaps. Results are 0, or the error code of a context, reader, table or bitmap.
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
  // Transfers the missing blocks of a chunk. Counts each block in `progress`, and reports it to the
  // listener. If the cancel token or the context's TrySuspend stops the transfer, the context is
  // flushed first. Returns kBadData if a micro-chunk doesn't consist of whole blocks, kBadArgument
  // if it is beyond the package's end, and kShortBlock if the source ends too early.
  static int32_t TransferChunk(const KroFennoxToDo& entry, const OruCancel& cancel,
                               OruBuffer& buffer, IOruFennoxContext& context,
                               OruTaskProgressEx& progress, IOruTaskProgressListener& listener);
  // Transfers the chunks on the fennox engine's to-do list one after the other, and reports each to
  // the engine. Returns when nothing is left to do, or after a failure. The listener's
  // TransferEnded is called only if nothing is left to do.
  static int32_t DoFennox(OruFennox& engine, const OruCancel& cancel, IOruFennoxContext& context,
                          IOruTaskProgressListener& listener);
  // Transfers the chunks on the fennox engine's to-do list from two packages, such as a game and
  // its patch. Each chunk is transferred through the first context and then through the second. The
  // progress reports have two items.
  static int32_t DoFennox(OruFennox& engine, const OruCancel& cancel, IOruFennoxContext& first,
                          IOruFennoxContext& second, IOruTaskProgressListener& listener);

  // Calculates the total size of these chunks, and how much of it is installed. A block that
  // several chunks share counts only once.
  static int32_t ReflectProgress(const OruFennoxIdList& ids, const OruFennoxChunkResolver& resolver,
                                 const OruFennoxBitmap& bitmap, uint64_t& installed,
                                 uint64_t& total);
  // Calculates the total size of a to-do list's chunks, and how much of it is installed. A block
  // that several chunks share counts only once.
  static int32_t ReflectProgress(const OruFennoxToDoList& to_do,
                                 const OruFennoxChunkResolver& resolver,
                                 const OruFennoxBitmap& bitmap, uint64_t& installed,
                                 uint64_t& total);
  // Calculates the total size of the chunks that are in both lists, and how much of it is
  // installed. A block that several chunks share counts only once.
  static int32_t ReflectProgress(const OruFennoxIdList& ids, const OruFennoxToDoList& to_do,
                                 const OruFennoxChunkResolver& resolver,
                                 const OruFennoxBitmap& bitmap, uint64_t& installed,
                                 uint64_t& total);
  static uint64_t SumLength(const OruFennoxMChunkList& list);

  // Sets each chunk's locus to the lower one of its loci in the game and in its patch. `patch` has
  // to be empty, or at least as long as `app`.
  static int32_t MergeChunkStatus(const OruFennoxLocusList& app, const OruFennoxLocusList& patch,
                                  OruFennoxLocusList& merged);
  // Sets a chunk's locus to 3 if all its blocks are installed, and otherwise to `initial`.
  static int32_t GenerateChunkStatusFromBitmap(const OruFennoxBitmap& bitmap,
                                               const OruFennoxChunkResolver& resolver,
                                               int8_t initial, OruFennoxLocusList& status);

  // Returns the language's bit in a language mask, or 0 if there is no such language.
  static uint64_t getLanguageBit(int32_t language);
  // Returns the bit of the console's language, or 0 if the setting can't be read.
  static uint64_t getSystemLanguageBit();
  // Stores the default scenario in `id` if the label is empty. Any other label is read as a
  // scenario's number, without a check that there is such a scenario.
  static int32_t GetScenarioId(const orustring& label, const OruFennoxChunkResolver& resolver,
                               uint16_t& id);

  // Reads the header and the chunk table of the package at `path`.
  static int32_t LoadPackage(const orustring& path, OruPkgInformation& info,
                             OruFennoxChunkResolver& resolver, const OruCancel* cancel);
  // Reads the chunk table of a title's installed game.
  static int32_t LoadChunkResolver(std::string_view title_id, OruFennoxChunkResolver& resolver,
                                   const OruCancel* cancel);
  // Reads both chunk tables of a title's installed patch: its own into `resolver`, and the game's
  // into `second`.
  static int32_t LoadChunkResolver(std::string_view title_id, OruFennoxChunkResolver& resolver,
                                   OruFennoxChunkResolver& second, const OruCancel* cancel);
  // Opens the bitmap of a title's installed game.
  static int32_t LoadAppFennoxBitmap(std::string_view title_id, OruFennoxBitmap& bitmap,
                                     const OruCancel*);
  // Opens the bitmap of a title's installed patch.
  static int32_t LoadPatchFennoxBitmap(std::string_view title_id, OruFennoxBitmap& bitmap,
                                       const OruCancel*);

  static void dump(const OruFennoxToDoList& list);
  static void dump(const OruFennoxChunkList& list);
  static void dump(const OruFennoxLocusList& list);
  static void dump(const OruFennoxMChunkList& list);
};

}  // namespace oru
