#include "dreb/base/file/task_path.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "common_lib/qam/file/dir.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/file/file_ut.h"

namespace oru {
namespace {

// The length of "/user/dreb/task/00001a2b". `sizeof` includes the terminator of kTaskFolder, which
// stands for the slash after that name.
constexpr size_t kFolderLength = sizeof kTaskFolder + 8;

}  // namespace

int32_t OruTaskPath::initialize(int32_t task_id, size_t size) {
  if (const int32_t error = text_.resize(std::max(size, kFolderLength + 1)); error < 0)
    return error;
  snprintf(reinterpret_cast<char*>(text_.data()), text_.size(), "%s/%08x", kTaskFolder, task_id);
  return 0;
}

const char* OruTaskPath::join(const char* name) {
  if (text_.empty()) return nullptr;
  const size_t size = strlen(name) + 1;
  if (text_.size() < kFolderLength + size && text_.resize(kFolderLength + size) < 0) return nullptr;
  memcpy(text_.data() + kFolderLength, name, size);
  return c_str();
}

int32_t OruTaskPath::format(const char* format, ...) {
  if (text_.empty()) return kNotInitialized;
  OruBuffer name;
  va_list arguments;
  va_start(arguments, format);
  const int32_t result = name.vformat(format, arguments);
  va_end(arguments);
  if (result < 0) return result;
  return join(name.c_str()) != nullptr ? 0 : kNoMemory;
}

bool OruTaskPath::isExist(const char* path) { return path != nullptr && qam::Dir::IsExist(path); }

int32_t OruTaskPath::unlink(const char* path) {
  return isExist(path) ? OruFileUT::removeDir(path) : 0;
}

}  // namespace oru
