#include "dreb/engine/tasks/task_fennox.h"

#include <algorithm>

#include "base/listeners.h"
#include "dreb/base/param/param_extraction.h"
#include "dreb/base/ut.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/package/yn_resolver.h"
#include "dreb/task_types/keys.h"

namespace oru {
namespace {

struct StoredState {
  orustring package;
  uint64_t language_mask = 0;
  orustring scenario;
  OruFennoxToDoList to_do;
  bool has_to_do = false;
  OruFennoxLocusList status;
};

// Reads the values. It is a separate function because the reader's lock has to be released before a
// fennox engine is used: the engine's locks are taken before that of the parameters.
int32_t ReadState(KroDrebTaskId id, StoredState& state) {
  OruParamExtraction values(id);
  int32_t result = values.open();
  if (result == 0) result = values.get(key::kItemDestination, state.package);
  if (result == 0) result = values.get(key::kFennoxLanguageMask, state.language_mask);
  if (result < 0) return result;
  result = values.get(key::kFennoxToDoList, state.to_do);
  state.has_to_do = result == 0;
  if (result == kParamNotFound) result = values.get(key::kFennoxScenario, state.scenario);
  if (result < 0) return result;
  result = values.get(key::kFennoxEngineStatus, state.status);
  return result == kParamNotFound ? 0 : result;
}

int32_t WriteSnapshot(KroDrebTaskId id, const char* path) {
  StoredState state;
  OruPkgInformation package;
  OruFennoxChunkResolver table;
  int32_t result = ReadState(id, state);
  if (result == 0) result = OruFennoxUT::LoadPackage(state.package, package, table, nullptr);
  if (result == 0 && !state.has_to_do) {
    uint16_t scenario = 0;
    result = OruFennoxUT::GetScenarioId(state.scenario, table, scenario);
    if (result == 0) result = table.getScenario(state.to_do, scenario);
  }
  if (result < 0) return result;
  state.status.resize(table.getChunkCount());

  OruFennox engine;
  result = engine.setLanguageMask(state.language_mask);
  if (result == 0) result = engine.setChunkList(table.getChunkList());
  if (result == 0) result = engine.assignChunkStatus(state.status);
  if (result == 0 && !state.to_do.empty()) result = engine.setTodoList(state.to_do);
  return result < 0 ? result : engine.snapshot(path);
}

}  // namespace

void OruTaskFennox::setFennox(OruFennox* engine) {
  base::Lock hold(engine_mutex_);
  engine_ = engine;
}

bool OruTaskFennox::hasFennox() const {
  base::Lock hold(engine_mutex_);
  return engine_ != nullptr;
}

int32_t OruTaskFennox::getLocus(const OruFennoxIdList& ids, OruFennoxLocusList& loci) const {
  return WithFennox([&](OruFennox& engine) { return engine.getLocus(ids, loci); });
}

int32_t OruTaskFennox::setTodoList(const OruFennoxToDoList& list) {
  return WithFennox([&](OruFennox& engine) { return engine.setTodoList(list); });
}

int32_t OruTaskFennox::getTodoList(OruFennoxToDoList& list, uint32_t most) const {
  return WithFennox([&](OruFennox& engine) { return engine.getTodoList(list, most); });
}

int32_t OruTaskFennox::prefetch(const OruFennoxIdList& ids, int8_t locus) {
  return WithFennox([&](OruFennox& engine) { return engine.prefetch(ids, locus); });
}

int32_t OruTaskFennox::getEta(const OruFennoxIdList& ids, int64_t& seconds) const {
  return WithFennox([&](OruFennox& engine) { return engine.getEta(ids, seconds); });
}

int32_t OruTaskFennox::GetTransferStatus(const OruFennoxIdList& ids, uint64_t& installed,
                                         uint64_t& total) const {
  return WithFennox(
      [&](OruFennox& engine) { return engine.GetTransferStatus(ids, installed, total); });
}

int32_t OruTaskFennox::setInstallSpeed(int32_t speed) {
  return WithFennox([&](OruFennox& engine) { return engine.setInstallSpeed(speed); });
}

int32_t OruTaskFennox::getInstallSpeed(int32_t& speed) const {
  return WithFennox([&](OruFennox& engine) { return engine.getInstallSpeed(speed); });
}

int32_t OruTaskFennox::setLanguageMask(uint64_t mask) {
  return WithFennox([&](OruFennox& engine) { return engine.setLanguageMask(mask); });
}

int32_t OruTaskFennox::getLanguageMask(uint64_t& mask) const {
  return WithFennox([&](OruFennox& engine) { return engine.getLanguageMask(mask); });
}

int32_t OruTaskFennox::snapshot(const char* path) const {
  return WithFennox([&](OruFennox& engine) { return std::min(engine.snapshot(path), 0); });
}

int32_t OruTaskFennox::snapshotByFilename(const char* name) const {
  return WithFennox([&](OruFennox& engine) { return engine.snapshotByFilename(name); });
}

int32_t OruTaskFennox::RequestNextChunks(uint32_t count, uint32_t& requested) {
  return WithFennox([&](OruFennox& engine) { return engine.RequestNextChunks(count, requested); });
}

int32_t OruTaskFennox::requestNextChunk() {
  return WithFennox([](OruFennox& engine) {
    engine.requestNextChunk();
    return 0;
  });
}

int32_t OruTaskFennox::addLanguageMask(uint64_t mask) {
  base::Lock hold(engine_mutex_);
  if (engine_ == nullptr) appended_mask_ |= mask;
  return WithFennox(
      [&](OruFennox& engine) { return engine.setLanguageMask(engine.getLanguageMask() | mask); });
}

int32_t OruTaskFennox::SnapshotStored(const char* path) const {
  return frame::OrNoMemory(kNoMemory, [&] { return WriteSnapshot(id(), path); });
}

void OruTaskFennox::AddTaskFennoxListener(IOruTaskFennoxListener* listener) {
  base::Lock hold(mutex_);
  fennox_listeners_.insert(listener);
}

void OruTaskFennox::RemoveTaskFennoxListener(IOruTaskFennoxListener* listener) {
  base::Lock hold(mutex_);
  fennox_listeners_.erase(listener);
}

void OruTaskFennox::TellFennoxListeners(void (IOruTaskFennoxListener::*notice)()) {
  base::Lock hold(mutex_);
  base::TellEach(fennox_listeners_, notice);
}

void OruTaskFennox::SetGameListener(IOruGameListener* listener) {
  base::Lock hold(mutex_);
  game_listener_ = listener;
}

void OruTaskFennox::TellGameListener(IOruGameListener::Notice notice, std::string_view title_id) {
  base::Lock hold(mutex_);
  if (game_listener_ != nullptr && title_id == title_id_) (game_listener_->*notice)(title_id);
}

void OruTaskFennox::WaitForFennox(bool queue_is_served) const {
  const uint32_t ended_before = ended_runs();
  const auto will_come = [&] {
    if (ended_runs() != ended_before || IsCanceled() || OruUT::isShutdownRequested()) return false;
    const KroDrebTaskState state = getState();
    return state == KRO_DREB_TASK_STATE_WAITING ? queue_is_served
                                                : state == KRO_DREB_TASK_STATE_RUNNING;
  };
  while (!hasFennox() && will_come()) OruUT::sleep(10);
}

}  // namespace oru
