#include "dreb/engine/app_ut.h"

#include "dreb/base/file/file_ut.h"
#include "dreb/engine/tasks/task_manager.h"
#include "dreb/task_types/task_path_util.h"

namespace oru {
namespace {

// Calls `check` with the title's path.
int32_t Check(std::string_view title_id, auto get_path, bool (*check)(const char*), bool& answer) {
  if (!OruTaskContentId::IsTitleId(title_id)) return kBadArgument;
  orustring path;
  const int32_t result = frame::OrNoMemory(kNoMemory, [&] { return get_path(title_id, path); });
  if (result == 0) answer = check(path.c_str());
  return result;
}

}  // namespace

int32_t OruAppUT::IsApplicationRunning(std::string_view title_id, bool& running) {
  const auto manager = OruTaskManager::GetInstance();
  if (manager == nullptr) return kNotInitialized;
  const OruAppUT& applications = manager->applications();
  base::Lock hold(applications.mutex_);
  running = applications.running_.contains(title_id);
  return 0;
}

int32_t OruAppUT::IsApplicationInstalled(std::string_view title_id, bool& installed) {
  return Check(title_id, OruTaskPathUtil::GetInstalledAppPkgFilePathName, OruFileUT::IsFileExists,
               installed);
}

int32_t OruAppUT::IsApplicationGone(std::string_view title_id, bool& gone) {
  return Check(title_id, OruTaskPathUtil::GetInstalledAppPkgFilePathName, OruFileUT::IsFileGone,
               gone);
}

int32_t OruAppUT::IsApplicationPreInstalled(std::string_view title_id, bool& installed) {
  return Check(title_id, OruTaskPathUtil::GetPreInstalledAppDirectoryName,
               OruFileUT::IsDirectoryExists, installed);
}

int32_t OruAppUT::Add(std::string_view title_id) {
  return frame::OrNoMemory(kNoMemory, [&] {
    base::Lock hold(mutex_);
    running_.emplace(title_id);
    return 0;
  });
}

void OruAppUT::Remove(std::string_view title_id) {
  base::Lock hold(mutex_);
  if (const auto found = running_.find(title_id); found != running_.end()) running_.erase(found);
}

}  // namespace oru
