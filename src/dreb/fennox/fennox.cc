#include "dreb/fennox/fennox.h"

#include <algorithm>
#include <bitset>
#include <utility>

#include "base/listeners.h"
#include "common_lib/frame/no_memory.h"
#include "dreb/base/ut.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/fennox/status_xml.h"

namespace oru {
namespace {

class IdSet {
 public:
  // Returns false if the set already had the id.
  bool Add(uint16_t id) {
    const bool is_new = !ids_[id];
    ids_[id] = true;
    return is_new;
  }

 private:
  std::bitset<UINT16_MAX + 1> ids_;
};

bool IsLocal(int8_t locus) {
  return locus == ORU_FENNOX_LOCUS_LOCAL_SLOW || locus == ORU_FENNOX_LOCUS_LOCAL_FAST;
}

bool MayHoldSnapshot(const orustring& path) {
  if (path.starts_with("/mnt/usb")) return OruUT::isDevKit() || OruUT::isTestKit();
  return path.starts_with("/user/data/kro_coredumps/");
}

}  // namespace

// Exchanges a member with `value`. If they are equal, does nothing and returns false.
template <typename T>
bool OruFennox::Exchange(T OruFennox::*member, T& value) {
  base::Lock hold(mutex_);
  if (this->*member == value) return false;
  std::swap(this->*member, value);
  return true;
}

int32_t OruFennox::verifyChunkIdList(const OruFennoxIdList& ids) const {
  const uint32_t count = getChunkCount();
  if (count == 0 || ids.size() > count) return kFennoxBadCount;
  IdSet seen;
  const bool good =
      std::ranges::all_of(ids, [&](uint16_t id) { return id < count && seen.Add(id); });
  return good ? 0 : kFennoxBadChunkId;
}

int32_t OruFennox::verifyToDoList(const OruFennoxToDoList& list) const {
  const uint32_t count = getChunkCount();
  if (count == 0 || list.size() > count) return kFennoxBadCount;
  IdSet seen;
  for (const KroFennoxToDo& entry : list) {
    if (entry.chunk_id < count && entry.locus != 0 && !IsLocal(entry.locus)) return kFennoxBadLocus;
    if (entry.chunk_id >= count || !seen.Add(entry.chunk_id)) {
      OruFennoxUT::dump(list);
      return kFennoxBadChunkId;
    }
  }
  return 0;
}

int32_t OruFennox::close() {
  base::Lock hold(mutex_);
  to_do_.clear();
  status_.clear();
  return 0;
}

int32_t OruFennox::getLocus(const OruFennoxIdList& ids, OruFennoxLocusList& loci) const {
  if (const int32_t error = verifyChunkIdList(ids); error < 0) return error;
  return frame::OrNoMemory(kFennoxNoMemory, [&] {
    loci.resize(ids.size());
    std::ranges::transform(ids, loci.begin(), [this](uint16_t id) { return getLocusValue(id); });
    return 0;
  });
}

int32_t OruFennox::setTodoList(const OruFennoxToDoList& list) {
  const int32_t result = verifyToDoList(list);
  return result < 0 ? result : std::min(updateToDoList(list), 0);
}

int32_t OruFennox::getTodoList(OruFennoxToDoList& list, uint32_t most) const {
  if (most > kMostChunks) return kFennoxBadCount;
  base::Lock hold(mutex_);
  for (const KroFennoxToDo& entry : to_do_) {
    if (isSkipped(entry)) continue;
    if (most-- == 0) break;
    list.push_back(entry);
  }
  return 0;
}

int32_t OruFennox::prefetch(const OruFennoxIdList& ids, int8_t locus) {
  if (!IsLocal(locus)) return kFennoxBadLocus;
  if (const int32_t error = verifyChunkIdList(ids); error < 0) return error;
  base::Lock one_change(change_mutex_);
  OruFennoxToDoList list;
  IdSet listed;
  for (const uint16_t id : ids) {
    if (getLocusValue(id) < locus && listed.Add(id)) list.push_back({id, locus});
  }
  for (const KroFennoxToDo& entry : getRealToDoList()) {
    if (listed.Add(entry.chunk_id)) list.push_back(entry);
  }
  return updateToDoList(list);
}

int32_t OruFennox::getEta(const OruFennoxIdList& ids, int64_t& seconds) const {
  if (const int32_t error = verifyChunkIdList(ids); error < 0) return error;
  base::Lock hold(calculator_mutex_);
  seconds = INT64_MAX;
  return calculator_ != nullptr ? calculator_->CalculateEta(ids, seconds) : 0;
}

int32_t OruFennox::GetTransferStatus(const OruFennoxIdList& ids, uint64_t& installed,
                                     uint64_t& total) const {
  if (const int32_t error = verifyChunkIdList(ids); error < 0) return error;
  base::Lock hold(calculator_mutex_);
  installed = total = 0;
  return calculator_ != nullptr ? std::min(calculator_->GetTransferStatus(ids, installed, total), 0)
                                : 0;
}

int32_t OruFennox::setLanguageMask(uint64_t mask) {
  if (mask == 0) return kFennoxBadArgument;
  base::Lock one_change(change_mutex_);
  if (Exchange(&OruFennox::language_mask_, mask)) {
    base::TellEach(listeners_, &IOruFennoxListener::onLanguageMaskChanged);
  }
  return 0;
}

int32_t OruFennox::getLanguageMask(uint64_t& mask) const {
  mask = getLanguageMask();
  return 0;
}

int32_t OruFennox::setInstallSpeed(int32_t speed) {
  if (speed < kSuspended || speed > kFull) return kFennoxBadArgument;
  base::Lock one_change(change_mutex_);
  if (int32_t other = speed; Exchange(&OruFennox::speed_, other)) {
    base::TellEach(listeners_, &IOruFennoxListener::onInstallSpeedChanged, speed);
  }
  return 0;
}

int32_t OruFennox::getInstallSpeed(int32_t& speed) const {
  base::Lock hold(mutex_);
  speed = speed_;
  return 0;
}

int32_t OruFennox::snapshot(const char* path) const {
  if (path == nullptr) return kFennoxBadArgument;
  orustring normal = path;
  if (const int32_t error = OruUT::normalize(normal); error < 0) return error;
  if (!MayHoldSnapshot(normal)) return kRefused;
  base::Lock hold(mutex_);
  return OruFennoxStatusXmlDocBuilder().build(normal.c_str(), status_, to_do_, language_mask_);
}

void OruFennox::requestNextChunk() {
  uint32_t unused;
  RequestNextChunks(1, unused);
}

int32_t OruFennox::setChunkList(const OruFennoxChunkList& chunks) {
  base::Lock hold(mutex_);
  chunks_ = chunks;
  return 0;
}

int32_t OruFennox::assignChunkStatus(size_t count) {
  return frame::OrNoMemory(kFennoxNoMemory, [&] {
    base::Lock hold(mutex_);
    status_.resize(count);
    return 0;
  });
}

int32_t OruFennox::assignChunkStatus(const OruFennoxLocusList& status) {
  base::Lock hold(mutex_);
  status_ = status;
  return 0;
}

int32_t OruFennox::setLocusValue(uint16_t id, int8_t locus) {
  base::Lock one_change(change_mutex_);
  OruFennoxLocusList status = getRealChunkStatus();
  status.resize(std::max<size_t>(status.size(), getChunkCount()));
  if (id >= status.size()) return kFennoxBadArgument;
  if (std::exchange(status[id], locus) == locus) return 0;
  assignChunkStatus(status);
  base::TellEach(listeners_, &IOruFennoxListener::onChunkStatusChanged, status);
  return 0;
}

int32_t OruFennox::updateToDoList(const OruFennoxToDoList& list) {
  OruFennoxToDoList copy = list;
  return swapToDoList(copy);
}

int32_t OruFennox::swapToDoList(OruFennoxToDoList& list) {
  base::Lock one_change(change_mutex_);
  if (Exchange(&OruFennox::to_do_, list)) {
    base::TellEach(listeners_, &IOruFennoxListener::onToDoListChanged);
  }
  return 0;
}

void OruFennox::addListener(IOruFennoxListener* listener) {
  base::Lock hold(change_mutex_);
  listeners_.insert(listener);
}

void OruFennox::removeListener(IOruFennoxListener* listener) {
  base::Lock hold(change_mutex_);
  listeners_.erase(listener);
}

void OruFennox::setEtaCalculator(IOruFennoxEtaCalculator* calculator) {
  base::Lock hold(calculator_mutex_);
  calculator_ = calculator;
}

bool OruFennox::PeekToDo(KroFennoxToDo& entry) const {
  base::Lock hold(mutex_);
  const auto next =
      std::ranges::find_if(to_do_, [this](const auto& each) { return !isSkipped(each); });
  if (next != to_do_.end()) entry = *next;
  return next != to_do_.end();
}

int32_t OruFennox::GetToDoList(OruFennoxToDoList& list) const {
  list = getRealToDoList();
  std::erase_if(list, [this](const KroFennoxToDo& entry) { return !shouldProcess(entry); });
  return 0;
}

bool OruFennox::shouldProcess(const KroFennoxToDo& entry) const {
  const OruFennoxChunk chunk = getChunkInfo(entry.chunk_id);
  return chunk.valid && (chunk.language_mask & getLanguageMask()) != 0;
}

bool OruFennox::isSkipped(const KroFennoxToDo& entry) const {
  return !shouldProcess(entry) || getLocusValue(entry.chunk_id) >= entry.locus;
}

OruFennoxChunk OruFennox::getChunkInfo(uint16_t id) const {
  base::Lock hold(mutex_);
  return id < chunks_.size() ? chunks_[id] : OruFennoxChunk{.id = id};
}

uint32_t OruFennox::getChunkCount() const {
  base::Lock hold(mutex_);
  return chunks_.size();
}

int8_t OruFennox::getLocusValue(uint16_t id) const {
  base::Lock hold(mutex_);
  return id < status_.size() ? status_[id] : 0;
}

uint64_t OruFennox::getLanguageMask() const {
  base::Lock hold(mutex_);
  return language_mask_;
}

OruFennoxChunkList OruFennox::getRealChunkList() const {
  base::Lock hold(mutex_);
  return chunks_;
}

OruFennoxLocusList OruFennox::getRealChunkStatus() const {
  base::Lock hold(mutex_);
  return status_;
}

OruFennoxToDoList OruFennox::getRealToDoList() const {
  base::Lock hold(mutex_);
  return to_do_;
}

}  // namespace oru
