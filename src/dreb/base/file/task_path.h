// The engine's folders, and the paths of a task's files: "/user/dreb/task/00001a2b/d0.pdb".
#pragma once

#include <cstdint>

#include "dreb/base/buffer.h"

namespace oru {

constexpr char kEngineFolder[] = "/user/dreb";
constexpr char kTaskFolder[] = "/user/dreb/task";
constexpr char kTrashFolder[] = "/user/dreb/trash";

// Holds one path at a time. The text that a call returns is only valid until the next call.
class OruTaskPath {
 public:
  // Sets the path to the task's folder. `size` is the initial size of the buffer, which grows if
  // necessary.
  int32_t initialize(int32_t task_id, size_t size = 0);

  // Returns the path of `name` in the task's folder. `name` begins with "/". Returns null before
  // `initialize`, and if there is no memory.
  const char* join(const char* name);
  const char* getDir() { return join(""); }
  // Sets the path to a formatted name in the task's folder. The name begins with "/". After a
  // failure the path is unchanged.
  [[gnu::format(printf, 2, 3)]] int32_t format(const char* format, ...);
  const char* c_str() const { return text_.c_str(); }

  // Returns false for a null path.
  static bool isExist(const char* path);
  bool isExist() const { return isExist(c_str()); }
  // Removes a file, or a folder with everything in it. Returns 0 if there is none.
  static int32_t unlink(const char* path);
  int32_t unlink() const { return unlink(c_str()); }

 private:
  OruBuffer text_;
};

}  // namespace oru
