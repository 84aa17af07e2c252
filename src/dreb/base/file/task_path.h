// The engine's folders, and the paths of a task's files: "/user/dreb/task/00001a2b/d0.pdb".
#pragma once

#include <cstdint>

#include "dreb/base/buffer.h"

namespace oru {

constexpr char kEngineFolder[] = "/user/dreb";
constexpr char kTaskFolder[] = "/user/dreb/task";
constexpr char kTrashFolder[] = "/user/dreb/trash";

// Holds one path at a time: a text that it has given out changes with the next call.
class OruTaskPath {
 public:
  // The task's folder. `size` is the room to begin with; it grows when it has to.
  int32_t initialize(int32_t task_id, size_t size = 0);

  // The folder with `name`, which begins with "/", behind it. Null before `initialize`, and without
  // memory.
  const char* join(const char* name);
  const char* getDir() { return join(""); }
  // As `join`, with printf's help. After a failure the path is as it was.
  [[gnu::format(printf, 2, 3)]] int32_t format(const char* format, ...);
  const char* c_str() const { return text_.c_str(); }

  // Null names nothing.
  static bool isExist(const char* path);
  bool isExist() const { return isExist(c_str()); }
  // A file or a tree; 0 when there is none.
  static int32_t unlink(const char* path);
  int32_t unlink() const { return unlink(c_str()); }

 private:
  OruBuffer text_;
};

}  // namespace oru
