#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common_lib/qam/file/dir.h"
#include "common_lib/qam/file/dir_stream.h"
#include "platform/errors.h"
#include "platform/file.h"

namespace qam {
namespace {

// A folder that is open while it is emptied.
struct Level {
  DirStream stream;
  std::string name;  // in the level above

  int folder() const { return dirfd(stream.get()); }
};

// Returns 0 even if somebody else has removed the entry meanwhile.
int32_t RemoveEntry(int folder, const char* name, int flags) {
  const int32_t result = platform::ResultOf(unlinkat(folder, name, flags));
  return result == -platform::kNoEntry ? 0 : result;
}

bool IsDots(std::string_view name) { return name == "." || name == ".."; }

}  // namespace

int32_t Dir::RemoveRecursive(const char* path) {
  if (path == nullptr) return kDirErrorNotOpened;
  std::string start = path;
  // If `path` is a symbolic link, the link itself has to be removed. With a slash at its end,
  // `path` would mean the folder that the link leads to.
  while (start.size() > 1 && start.back() == '/') start.pop_back();
  struct stat status;
  if (platform::LinkStat(start.c_str(), &status) < 0) return 0;
  if (!S_ISDIR(status.st_mode)) return PlainResult(platform::Remove(start.c_str()));

  const int32_t top = platform::OpenToEmpty(start.c_str());
  if (top == -platform::kReadOnly) return -1;
  // The last one is the folder that is being emptied. The folders that contain it come before it.
  std::vector<Level> levels;
  levels.push_back({ToDirStream(top), {}});
  while (levels.back().stream != nullptr) {
    const int folder = levels.back().folder();
    if (const dirent* entry = readdir(levels.back().stream.get()); entry == nullptr) {
      const std::string name = std::move(levels.back().name);
      levels.pop_back();
      if (levels.empty()) return PlainResult(platform::RemoveDirectory(start.c_str()));
      if (RemoveEntry(levels.back().folder(), name.c_str(), AT_REMOVEDIR) < 0) return -1;
    } else if (!IsDots(entry->d_name)) {
      const int32_t result = RemoveEntry(folder, entry->d_name, 0);
      if (result == -platform::kIsDirectory) {
        levels.push_back(
            {ToDirStream(platform::OpenToEmpty(folder, entry->d_name)), entry->d_name});
      } else if (result < 0) {
        return -1;
      }
    }
  }
  return kDirErrorNotOpened;  // the last folder of `levels` can't be opened
}

}  // namespace qam
