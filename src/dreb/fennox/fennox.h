// The state of one title that is played while it is installed: its chunks, how near each is (its
// locus), and which the game wants next (the to-do list). The engine transfers nothing. An activity
// listens to it, fetches the chunks and reports them here. Only the main system's transfers use
// this.
//
// A chunk is relevant if it is valid and belongs to one of the languages in the mask. A chunk whose
// locus was never set has locus 0. The lists that a game gives name each chunk once at most;
// otherwise the call returns kFennoxBadCount or kFennoxBadChunkId. Results are those of
// fennox_error.h.
//
// All calls may be made from any thread, and by a listener too. Changes come one at a time: the
// next begins when all listeners have heard of the last. Calls that only ask don't wait for that. A
// listener isn't called any more once removeListener has returned.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "dreb/base/dreb_error.h"
#include "dreb/fennox/chunk.h"
#include "dreb/fennox/fennox_error.h"

namespace oru {

class IOruFennoxListener {
 public:
  virtual ~IOruFennoxListener() = default;
  virtual void onChunkStatusChanged(const OruFennoxLocusList& status) = 0;
  virtual void onToDoListChanged() = 0;
  virtual void onLanguageMaskChanged() = 0;
  virtual void onInstallSpeedChanged(int32_t speed) = 0;
};

// Answers how much of some chunks is there, and how long the rest takes. It may ask the engine, but
// must not change it.
class IOruFennoxEtaCalculator {
 public:
  virtual ~IOruFennoxEtaCalculator() = default;
  virtual int32_t GetTransferStatus(const OruFennoxIdList& ids, uint64_t& installed,
                                    uint64_t& total) = 0;
  virtual int32_t GetTransferStatusInToDoList(const OruFennoxIdList& ids, uint64_t& installed,
                                              uint64_t& total) = 0;
  virtual int32_t CalculateEta(const OruFennoxIdList& ids, int64_t& seconds) = 0;
};

class OruFennox : public OruHeapObj {
 public:
  enum InstallSpeed : int32_t { kSuspended, kTrickle, kFull };

  virtual ~OruFennox() = default;

  virtual int32_t open() { return 0; }
  // Forgets the to-do list and the loci. Calls no listener.
  virtual int32_t close();
  // Tells the game how near its chunks are.
  virtual int32_t getLocus(const OruFennoxIdList& ids, OruFennoxLocusList& loci) const;
  // Takes the game's new wishes, in the order in which it needs the chunks.
  virtual int32_t setTodoList(const OruFennoxToDoList& list);
  // Appends the entries that are still to do, but no more than `most`.
  virtual int32_t getTodoList(OruFennoxToDoList& list, uint32_t most) const;
  // Puts the chunks that are farther than `locus` at the front of the to-do list. `locus` is 2 or
  // 3.
  virtual int32_t prefetch(const OruFennoxIdList& ids, int8_t locus);
  // Asks the calculator when these chunks will be there. Without one the answer is INT64_MAX.
  virtual int32_t getEta(const OruFennoxIdList& ids, int64_t& seconds) const;
  // Asks the calculator for the bytes of these chunks, and how many of them are there. Without one
  // both numbers are 0.
  virtual int32_t GetTransferStatus(const OruFennoxIdList& ids, uint64_t& installed,
                                    uint64_t& total) const;
  // Sets the languages whose chunks are relevant. The mask must not be 0.
  virtual int32_t setLanguageMask(uint64_t mask);
  virtual int32_t getLanguageMask(uint64_t& mask) const;
  // Takes the speed that the game wants, an InstallSpeed.
  virtual int32_t setInstallSpeed(int32_t speed);
  virtual int32_t getInstallSpeed(int32_t& speed) const;
  virtual int32_t setupChunkInfo(const char*, const char*) { return 0; }
  // Writes the status document (status_xml.h). Returns kRefused for a path outside
  // "/user/data/kro_coredumps/".
  virtual int32_t snapshot(const char* path) const;
  virtual int32_t snapshotByFilename(const char*) const { return kRefused; }
  virtual bool isEmulated() const { return false; }
  virtual int32_t RequestNextChunks(uint32_t, uint32_t&) { return 0; }
  void requestNextChunk();

  // Sets the package's chunks. Calls no listener.
  int32_t setChunkList(const OruFennoxChunkList& chunks);
  // Makes room for the loci of `count` chunks. New ones are 0. Calls no listener.
  int32_t assignChunkStatus(size_t count);
  // Sets the loci of all chunks. Calls no listener.
  int32_t assignChunkStatus(const OruFennoxLocusList& status);
  // Sets the locus of one chunk. If it has changed, tells the listeners.
  int32_t setLocusValue(uint16_t id, int8_t locus);
  // Replaces the to-do list without checking the new one. If it differs, tells the listeners.
  virtual int32_t updateToDoList(const OruFennoxToDoList& list);
  // Replaces the to-do list without checking the new one. If it differs, leaves the old one in
  // `list` and tells the listeners.
  int32_t swapToDoList(OruFennoxToDoList& list);
  // The listener lives until removeListener.
  void addListener(IOruFennoxListener* listener);
  void removeListener(IOruFennoxListener* listener);
  // Replaces the calculator, which may be null. The old one isn't called any more when this
  // returns.
  void setEtaCalculator(IOruFennoxEtaCalculator* calculator);

  // Gives the first entry that is still to do, and leaves it in the list. Returns false if there is
  // none.
  bool PeekToDo(KroFennoxToDo& entry) const;
  // Gives the relevant entries, done or not.
  int32_t GetToDoList(OruFennoxToDoList& list) const;
  // Whether the entry is relevant.
  bool shouldProcess(const KroFennoxToDo& entry) const;
  // Whether nothing is to do for the entry: it isn't relevant, or the chunk is near enough.
  bool isSkipped(const KroFennoxToDo& entry) const;
  virtual OruFennoxChunk getChunkInfo(uint16_t id) const;
  uint32_t getChunkCount() const;
  int8_t getLocusValue(uint16_t id) const;
  uint64_t getLanguageMask() const;
  OruFennoxChunkList getRealChunkList() const;
  OruFennoxLocusList getRealChunkStatus() const;
  // Returns the whole to-do list, also the entries that aren't relevant.
  OruFennoxToDoList getRealToDoList() const;

 private:
  int32_t verifyChunkIdList(const OruFennoxIdList& ids) const;
  int32_t verifyToDoList(const OruFennoxToDoList& list) const;
  template <typename T>
  bool Exchange(T OruFennox::*member, T& value) REQUIRES(change_mutex_);

  // Held during a whole change, with its notices. It is taken before the other two.
  base::RecursiveMutex change_mutex_;
  // Held while the calculator is called. It is taken before `mutex_`.
  mutable base::RecursiveMutex calculator_mutex_;
  mutable base::RecursiveMutex mutex_;

  oruset<IOruFennoxListener*> listeners_ GUARDED_BY(change_mutex_);
  IOruFennoxEtaCalculator* calculator_ GUARDED_BY(calculator_mutex_) = nullptr;
  int32_t speed_ GUARDED_BY(mutex_) = kTrickle;
  uint64_t language_mask_ GUARDED_BY(mutex_) = 0;
  OruFennoxChunkList chunks_ GUARDED_BY(mutex_);
  OruFennoxLocusList status_ GUARDED_BY(mutex_);
  OruFennoxToDoList to_do_ GUARDED_BY(mutex_);
};

}  // namespace oru
