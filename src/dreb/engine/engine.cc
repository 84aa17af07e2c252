#include "dreb/engine/engine.h"

#include "dreb/base/file/file_ut.h"
#include "dreb/base/file/task_path.h"
#include "dreb/base/http/http_client.h"
#include "dreb/base/param/param_base.h"
#include "dreb/base/ut.h"
#include "dreb/base/xml.h"
#include "dreb/bdcopy/bd_copy.h"
#include "dreb/engine/dreb.h"

namespace oru {
namespace {

constexpr uint32_t kHeapSize = 0x400000;
constexpr const char* kFolders[] = {kTaskFolder, kTrashFolder, "/user/dreb/history/download",
                                    "/user/dreb/history/upload"};

// Removes what remains of a task if the process ended while it deleted the task. The trash folder
// itself is removed too, and created again with the other folders.
void EmptyTrash() {
  if (OruFileUT::IsDirectoryExists(kTrashFolder)) OruFileUT::removeDir(kTrashFolder);
}

}  // namespace

int32_t Foundation::Start() {
  if (const int32_t error = OruHeap::init(kHeapSize, "KroDrebHeap"); error < 0) return error;
  started_ = true;
  OruUT::clearShutdownRequest();
  // The engine starts even if this fails. The updater's queries need no HTTP, and if the engine
  // weren't started, the updater would never report anything.
  OruHttp::init(-1, -1);
  OruXml::init();
  if (const int32_t error = OruParamBase::init(); error < 0) return error;
  return OruBdCopy::Initialize();
}

Foundation::~Foundation() {
  if (!started_) return;
  OruBdCopy::Terminate();
  OruParamBase::term();
  OruXml::term();
  OruHttp::term();
  OruHeap::term();
}

int32_t Engine::Start() {
  if (const int32_t error = foundation.Start(); error < 0) return error;
  if (const int32_t error = jobs.Start(); error < 0) return error;
  EmptyTrash();
  // A failure doesn't matter: the folders exist from the second start on, and if the disk is
  // read-only, nothing needs them.
  for (const char* folder : kFolders) OruFileUT::createDir(folder, 0770, true);
  tasks.RestoreTasks();
  return 0;
}

void Engine::Terminate() {
  OruUT::requestShutdown();
  tasks.StopExecutors();
  jobs.Stop();
}

std::shared_ptr<OruTaskManager> OruTaskManager::GetInstance() {
  const std::shared_ptr<Engine> engine = TheEngine::Get();
  return engine != nullptr ? std::shared_ptr<OruTaskManager>(engine, &engine->tasks) : nullptr;
}

}  // namespace oru

int32_t kroDrebInit(const KroDrebInitParam* param) {
  if (param == nullptr) return oru::kBadArgument;
  return oru::TheEngine::Init([](oru::Engine& engine) { return engine.Start(); });
}

int32_t kroDrebTerm() { return oru::TheEngine::Term(oru::kNotInitialized); }
