// What the readers and writers of a task's stored parameters share: the files and the lock.
//
// A task's folder has two versions of its parameters, "d0.pdb" and "d1.pdb" (param_file.h). While
// the empty file "f0.pdb" exists, d1.pdb is the current version, otherwise d0.pdb. A transaction
// writes a changed copy over the version that is not current. Then it creates or removes the flag
// file, which switches to that copy in one step. Whenever the process is killed or the power is
// cut, the current version is therefore complete. Before a transaction overwrites a version, it
// makes sure that the last switch has reached the disk.
//
// An object holds the task's lock from its construction until its destruction; `close` doesn't
// release it. Any number of readers can hold it at the same time, but a writer holds it alone. A
// thread that has a reader or a writer of a task must therefore not create a writer of the same
// task, and a thread that has a writer must not create a reader: it would wait for itself forever.
// The static `get` and `set` create such objects too. Only the thread that has created an object
// may use it.
#pragma once

#include <bit>
#include <concepts>
#include <cstdint>

#include "dreb/base/file/task_path.h"
#include "dreb/base/param/param_file.h"
#include "dreb/base/rw_lock.h"

namespace oru {

static_assert(std::endian::native == std::endian::little,
              "values are stored as they lie in memory");

// A number that is stored in 4 or 8 bytes. The files don't record types.
template <typename T>
concept ParamNumber = (std::integral<T> || std::is_enum_v<T>)&&(sizeof(T) == 4 || sizeof(T) == 8);

class OruParamBase {
 public:
  // Creates the table of the tasks' locks. Has to be called before the first reader or writer is
  // created.
  static int32_t init(bool unused = false);
  // Frees the table of the tasks' locks. Has to be called after the last reader or writer is
  // destroyed.
  static int32_t term();

  OruParamBase(const OruParamBase&) = delete;
  OruParamBase& operator=(const OruParamBase&) = delete;

  // Closes the file, but keeps the task's lock. Returns kParamNotOpen if no file is open.
  int32_t close() { return file_.is_open() ? file_.Close() : kParamNotOpen; }

 protected:
  enum class Access { kRead, kWrite };
  static constexpr char kFlagFile[] = "/f0.pdb";

  OruParamBase(int32_t task_id, Access access);
  ~OruParamBase();

  // Returns whether this process knows that the task's last switch between the versions has reached
  // the disk. When the process starts, it doesn't know that for any task.
  bool isSwitchOnDisk() const;
  // Sets the result of isSwitchOnDisk.
  void noteSwitchOnDisk(bool on_disk) const;

  // Finds out which version is current. Every `open` begins with this. It also allocates the memory
  // for the paths of the task's three files, so building them can't fail afterwards.
  int32_t readFlag();
  const char* dataPath(bool flag) { return path_.join(flag ? "/d1.pdb" : "/d0.pdb"); }
  int32_t openCurrent(uint32_t flags);

  OruTaskPath path_;
  ParamFile file_;
  bool flag_ = false;

 private:
  const int32_t task_id_;
  const Access access_;
  OruRWLock* lock_ = nullptr;
  int32_t lock_result_;  // why `lock_` is null
};

}  // namespace oru
