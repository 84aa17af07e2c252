// The state of one title that is played while it is installed: its chunks, how near each is, and
// which the game wants next. It transfers nothing; activities listen to it. Results:
// fennox_error.h.
//
// A chunk is relevant if it is valid and for one of the mask's languages. One without a stored
// locus has locus 0.
//
// Safe from any thread. Changes come one at a time, each with its notices, so listeners hear of
// them in order, and none is called once it is removed. Questions don't wait for notices, and a
// listener may make any call.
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

// It may ask the engine questions, but changes nothing.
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

  // What a game asks. Lists name each chunk once at most: else kFennoxBadCount or
  // kFennoxBadChunkId.
  virtual int32_t open() { return 0; }
  // Forgets the to-do list and the loci.
  virtual int32_t close();
  virtual int32_t getLocus(const OruFennoxIdList& ids, OruFennoxLocusList& loci) const;
  virtual int32_t setTodoList(const OruFennoxToDoList& list);
  // Appends at most `most` of the entries that are still to do.
  virtual int32_t getTodoList(OruFennoxToDoList& list, uint32_t most) const;
  // Puts those that lack `locus`, which is 2 or 3, at the front of the to-do list.
  virtual int32_t prefetch(const OruFennoxIdList& ids, int8_t locus);
  // Without a calculator: INT64_MAX; 0 and 0.
  virtual int32_t getEta(const OruFennoxIdList& ids, int64_t& seconds) const;
  virtual int32_t GetTransferStatus(const OruFennoxIdList& ids, uint64_t& installed,
                                    uint64_t& total) const;
  virtual int32_t setLanguageMask(uint64_t mask);
  virtual int32_t getLanguageMask(uint64_t& mask) const;
  virtual int32_t setInstallSpeed(int32_t speed);
  virtual int32_t getInstallSpeed(int32_t& speed) const;
  virtual int32_t setupChunkInfo(const char*, const char*) { return 0; }
  // Writes the status document; kRefused for a path outside "/user/data/kro_coredumps/".
  virtual int32_t snapshot(const char* path) const;
  virtual int32_t snapshotByFilename(const char*) const { return kRefused; }
  virtual bool isEmulated() const { return false; }
  virtual int32_t RequestNextChunks(uint32_t, uint32_t&) { return 0; }
  void requestNextChunk();

  // What its activity does. The first three tell nobody.
  int32_t setChunkList(const OruFennoxChunkList& chunks);
  int32_t assignChunkStatus(size_t count);
  int32_t assignChunkStatus(const OruFennoxLocusList& status);
  int32_t setLocusValue(uint16_t id, int8_t locus);
  // Both without a check. The second leaves the old list in `list`, if that was another.
  virtual int32_t updateToDoList(const OruFennoxToDoList& list);
  int32_t swapToDoList(OruFennoxToDoList& list);
  // Neither is owned. A calculator is not called once it is replaced; it may be null.
  void addListener(IOruFennoxListener* listener);
  void removeListener(IOruFennoxListener* listener);
  void setEtaCalculator(IOruFennoxEtaCalculator* calculator);

  // The first entry that is still to do. It stays in the list.
  bool PeekToDo(KroFennoxToDo& entry) const;
  // The relevant entries, done or not.
  int32_t GetToDoList(OruFennoxToDoList& list) const;
  bool shouldProcess(const KroFennoxToDo& entry) const;  // it is relevant
  bool isSkipped(const KroFennoxToDo& entry) const;      // it is not relevant, or done
  virtual OruFennoxChunk getChunkInfo(uint16_t id) const;
  uint32_t getChunkCount() const;
  int8_t getLocusValue(uint16_t id) const;
  uint64_t getLanguageMask() const;
  // Copies.
  OruFennoxChunkList getRealChunkList() const;
  OruFennoxLocusList getRealChunkStatus() const;
  OruFennoxToDoList getRealToDoList() const;

 private:
  int32_t verifyChunkIdList(const OruFennoxIdList& ids) const;
  int32_t verifyToDoList(const OruFennoxToDoList& list) const;
  template <typename T>
  bool Exchange(T OruFennox::*member, T& value) REQUIRES(change_mutex_);
  void Tell(auto notice) REQUIRES(change_mutex_);

  // In the order in which they are taken.
  base::RecursiveMutex change_mutex_;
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
