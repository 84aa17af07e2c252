// The fennox engine of one title that is played while it is installed. It knows the title's chunks,
// where each of them is (its locus), and which of them the game wants next (the to-do list). It
// transfers nothing itself: an activity listens to it, fetches the chunks and reports them here.
// Only the main system's transfers use this.
//
// A chunk is relevant if it is valid and belongs to one of the languages in the mask. A chunk whose
// locus was never set has locus 0. A list from a game may contain each chunk only once; otherwise
// the call returns kFennoxBadCount or kFennoxBadChunkId. Error codes are in fennox_error.h.
//
// All calls may be made from any thread, even by a listener. Changes are made one at a time: the
// next one begins after all listeners have been called for the previous one. Calls that only read
// don't wait for that. Once removeListener has returned, the listener isn't called any more.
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

// Calculates how much of some chunks is installed, and how long the rest will take. It may read
// from the fennox engine, but must not change it.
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
  // Clears the to-do list and the loci. Calls no listener.
  virtual int32_t close();
  // Reads the locus of each of these chunks.
  virtual int32_t getLocus(const OruFennoxIdList& ids, OruFennoxLocusList& loci) const;
  // Replaces the to-do list with a new one from the game, in the order in which the game needs the
  // chunks.
  virtual int32_t setTodoList(const OruFennoxToDoList& list);
  // Appends the unfinished entries to `list`, but no more than `most`.
  virtual int32_t getTodoList(OruFennoxToDoList& list, uint32_t most) const;
  // Puts the chunks that haven't reached `locus` at the front of the to-do list. `locus` is 2 or 3.
  virtual int32_t prefetch(const OruFennoxIdList& ids, int8_t locus);
  // Asks the calculator in how many seconds these chunks will be installed. Stores INT64_MAX if
  // there is no calculator.
  virtual int32_t getEta(const OruFennoxIdList& ids, int64_t& seconds) const;
  // Asks the calculator for the total size of these chunks, and how much of it is installed. Stores
  // 0 for both if there is no calculator.
  virtual int32_t GetTransferStatus(const OruFennoxIdList& ids, uint64_t& installed,
                                    uint64_t& total) const;
  // Sets the languages whose chunks are relevant. The mask must not be 0.
  virtual int32_t setLanguageMask(uint64_t mask);
  virtual int32_t getLanguageMask(uint64_t& mask) const;
  // Sets the speed that the game wants. `speed` is an InstallSpeed.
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
  // Sets the number of chunks that have a locus. New ones have locus 0. Calls no listener.
  int32_t assignChunkStatus(size_t count);
  // Sets the loci of all chunks. Calls no listener.
  int32_t assignChunkStatus(const OruFennoxLocusList& status);
  // Sets the locus of one chunk. If that is a change, calls the listeners.
  int32_t setLocusValue(uint16_t id, int8_t locus);
  // Replaces the to-do list without checking the new one. If that is a change, calls the listeners.
  virtual int32_t updateToDoList(const OruFennoxToDoList& list);
  // Replaces the to-do list without checking the new one. If that is a change, stores the old one
  // in `list` and calls the listeners.
  int32_t swapToDoList(OruFennoxToDoList& list);
  // The listener has to exist until removeListener has returned.
  void addListener(IOruFennoxListener* listener);
  void removeListener(IOruFennoxListener* listener);
  // Replaces the calculator, which may be null. When this returns, the old one isn't called any
  // more.
  void setEtaCalculator(IOruFennoxEtaCalculator* calculator);

  // Reads the first unfinished entry, and leaves it in the list. Returns false if there is none.
  bool PeekToDo(KroFennoxToDo& entry) const;
  // Lists the relevant entries, finished or not.
  int32_t GetToDoList(OruFennoxToDoList& list) const;
  // Returns whether the entry is relevant.
  bool shouldProcess(const KroFennoxToDo& entry) const;
  // Returns true if the entry needs no work: it isn't relevant, or its chunk has already reached
  // the locus.
  bool isSkipped(const KroFennoxToDo& entry) const;
  virtual OruFennoxChunk getChunkInfo(uint16_t id) const;
  uint32_t getChunkCount() const;
  int8_t getLocusValue(uint16_t id) const;
  uint64_t getLanguageMask() const;
  OruFennoxChunkList getRealChunkList() const;
  OruFennoxLocusList getRealChunkStatus() const;
  // Returns the whole to-do list, including the entries that aren't relevant.
  OruFennoxToDoList getRealToDoList() const;

 private:
  int32_t verifyChunkIdList(const OruFennoxIdList& ids) const;
  int32_t verifyToDoList(const OruFennoxToDoList& list) const;
  template <typename T>
  bool Exchange(T OruFennox::*member, T& value) REQUIRES(change_mutex_);

  // Held during a whole change, including the calls of the listeners. It is taken before the other
  // two.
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
