// What all play-while-installing activities share: the transfer loop, and questions about packages,
// chunks and bitmaps. Results are 0, or the failure of a context, reader, table or bitmap.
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
  // Transfers the missing blocks of a chunk, counts them in `progress` and tells the listener of
  // each. If the token or the context's TrySuspend stops the transfer, the context is flushed
  // first. Returns kBadData if a micro-chunk doesn't consist of whole blocks, kBadArgument if it
  // lies beyond the package, and kShortBlock if the source ends too early.
  static int32_t TransferChunk(const KroFennoxToDo& entry, const OruCancel& cancel,
                               OruBuffer& buffer, IOruFennoxContext& context,
                               OruTaskProgressEx& progress, IOruTaskProgressListener& listener);
  // Transfers the chunks of the engine's to-do list one after the other, and reports each to the
  // engine. Returns when nothing is left to do, or after a failure. The listener's TransferEnded is
  // called only if nothing is left.
  static int32_t DoFennox(OruFennox& engine, const OruCancel& cancel, IOruFennoxContext& context,
                          IOruTaskProgressListener& listener);
  // Transfers the chunks of the engine's to-do list from two packages, a game and its patch say.
  // Each chunk goes through the first context and then through the second. The listener sees two
  // items.
  static int32_t DoFennox(OruFennox& engine, const OruCancel& cancel, IOruFennoxContext& first,
                          IOruFennoxContext& second, IOruTaskProgressListener& listener);

  // Gives the bytes of these chunks, and how many of them are there. A block that several chunks
  // share counts once.
  static int32_t ReflectProgress(const OruFennoxIdList& ids, const OruFennoxChunkResolver& resolver,
                                 const OruFennoxBitmap& bitmap, uint64_t& installed,
                                 uint64_t& total);
  // Gives the bytes of a to-do list's chunks, and how many of them are there. A block that several
  // chunks share counts once.
  static int32_t ReflectProgress(const OruFennoxToDoList& to_do,
                                 const OruFennoxChunkResolver& resolver,
                                 const OruFennoxBitmap& bitmap, uint64_t& installed,
                                 uint64_t& total);
  // Gives the bytes of those chunks that are in both lists, and how many of them are there. A block
  // that several chunks share counts once.
  static int32_t ReflectProgress(const OruFennoxIdList& ids, const OruFennoxToDoList& to_do,
                                 const OruFennoxChunkResolver& resolver,
                                 const OruFennoxBitmap& bitmap, uint64_t& installed,
                                 uint64_t& total);
  static uint64_t SumLength(const OruFennoxMChunkList& list);

  // Gives each chunk the lower of its two loci, in the game and in its patch. `patch` is empty, or
  // at least as long as `app`.
  static int32_t MergeChunkStatus(const OruFennoxLocusList& app, const OruFennoxLocusList& patch,
                                  OruFennoxLocusList& merged);
  // Gives each chunk whose blocks are all there locus 3, and any other `initial`.
  static int32_t GenerateChunkStatusFromBitmap(const OruFennoxBitmap& bitmap,
                                               const OruFennoxChunkResolver& resolver,
                                               int8_t initial, OruFennoxLocusList& status);

  // Returns the language's bit in a language mask, or 0 if there is no such language.
  static uint64_t getLanguageBit(int32_t language);
  // Returns the bit of the console's language, or 0 if the setting can't be read.
  static uint64_t getSystemLanguageBit();
  // Gives the default scenario for an empty label. Any other label is a scenario's number. The call
  // doesn't check that there is such a scenario.
  static int32_t GetScenarioId(const orustring& label, const OruFennoxChunkResolver& resolver,
                               uint16_t& id);

  // Reads the header and the chunk table of the package at `path`.
  static int32_t LoadPackage(const orustring& path, OruPkgInformation& info,
                             OruFennoxChunkResolver& resolver, const OruCancel* cancel);
  // Reads the chunk table of a title's installed game.
  static int32_t LoadChunkResolver(std::string_view title_id, OruFennoxChunkResolver& resolver,
                                   const OruCancel* cancel);
  // Reads both chunk tables of a title's installed patch: its own, and into `second` the game's.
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
