// How the task manager handles the main system's notices about games and discs.
#include "dreb/bdcopy/bd_copy.h"
#include "dreb/engine/tasks/task_manager.h"

namespace oru {
namespace {

OruBdCopy& Disc() { return *OruBdCopy::GetInstance(); }

// Sends a command to the disc copy if the game was started from its disc. On this processor, the
// disc copy refuses all commands (dreb/bdcopy/bd_copy.h).
void CommandDisc(KroDrebGameBootType boot, int32_t (OruBdCopy::*command)()) {
  if (boot == KRO_DREB_GAME_BOOT_FROM_DISC) (Disc().*command)();
}

}  // namespace

void OruTaskManager::TellTitle(IOruGameListener::Notice notice, std::string_view title_id) const {
  if (const auto task = FindFennox(title_id)) task->TellGameListener(notice, title_id);
}

int32_t OruTaskManager::GameDiscInserted(std::string_view title_id) {
  if (!OruTaskContentId::IsTitleId(title_id)) return kBadArgument;
  const auto task = FindFennox(title_id);
  if (task == nullptr) return kTaskNotFound;
  task->TellGameListener(&IOruGameListener::GameDiscInserted, title_id);
  if (const int32_t error = Disc().Open(title_id); error < 0) return error;
  Disc().StartRipping();
  return startDownloadTask(task->id());
}

void OruTaskManager::GameDiscEjected(std::string_view title_id) {
  TellTitle(&IOruGameListener::GameDiscEjected, title_id);
}

// The title is marked as running before the notice is sent. An activity that begins at this moment
// therefore either finds the title running or gets the notice.
int32_t OruTaskManager::GameWillStart(std::string_view title_id, KroDrebGameBootType boot) {
  if (const int32_t error = applications_.Add(title_id); error < 0) return error;
  CommandDisc(boot, &OruBdCopy::StartGameCopy);
  if (const auto task = FindFennox(title_id)) {
    task->TellGameListener(&IOruGameListener::GameWillStart, title_id);
    WithEntry(task->id(), [](Entry& entry) {
      entry.task->EndRest();
      return 0;
    });
    task->WaitForFennox(HasExecutors());
    // What has stopped the task, such as a server's outage, may be over by now. If nothing was left
    // to fetch, the game may ask for more this time. A task that was stopped on purpose stays
    // stopped, at least until the engine's next start.
    if (task->getState() == KRO_DREB_TASK_STATE_STOPPED && !task->IsCanceled()) {
      startDownloadTask(task->id());
      task->WaitForFennox(HasExecutors());
    }
  }
  return 0;
}

void OruTaskManager::GameStartBoot(KroDrebGameBootType boot) {
  CommandDisc(boot, &OruBdCopy::Stop);
}

void OruTaskManager::GameStopBoot(KroDrebGameBootType boot) {
  CommandDisc(boot, &OruBdCopy::StartRipping);
}

void OruTaskManager::GameStopped(std::string_view title_id, KroDrebGameBootType boot) {
  applications_.Remove(title_id);
  CommandDisc(boot, &OruBdCopy::StartRipping);
  TellTitle(&IOruGameListener::GameStopped, title_id);
}

void OruTaskManager::GameSuspended(std::string_view title_id, KroDrebGameBootType boot) {
  CommandDisc(boot, &OruBdCopy::StartRipping);
  TellTitle(&IOruGameListener::GameSuspended, title_id);
}

void OruTaskManager::GameWillResume(std::string_view title_id, KroDrebGameBootType boot) {
  CommandDisc(boot, &OruBdCopy::StartGameCopy);
  TellTitle(&IOruGameListener::GameWillResume, title_id);
}

int32_t OruTaskManager::GameWillBeDeleted(std::string_view title_id) {
  return Disc().Abort(title_id);
}

int32_t OruTaskManager::StopDiscCopy(std::string_view title_id) {
  const auto task = FindFennox(title_id);
  if (task == nullptr) return kTaskNotFound;
  if (Disc().Stop() >= 0) Disc().Close();
  return task->Stop();
}

void OruTaskManager::AbortAllTasks() {
  Disc().Abort();
  ForEach([](OruTask& task) { task.Stop(); });
}

}  // namespace oru
