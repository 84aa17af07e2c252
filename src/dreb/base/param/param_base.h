// What the readers and writers of a task's stored parameters share: the files and the lock.
//
// A task's folder has two versions of its parameters, "d0.pdb" and "d1.pdb" (param_file.h). The
// second is the current one while the empty file "f0.pdb" exists. A transaction makes the other one
// a changed copy and then makes or removes the flag, so whenever the process or the power ends, one
// whole version is current. Before it overwrites a version, it makes sure that the disk, too, calls
// the other one current.
//
// Each object holds the task's lock from its construction to its END, closed or not: readers
// together, a writer alone. So a thread that holds any of them must not make a writer of that task,
// nor a writer's thread a reader; the one-shot calls count. An object stays on its thread.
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

// Stored in 4 or 8 bytes. The files don't record types.
template <typename T>
concept ParamNumber = (std::integral<T> || std::is_enum_v<T>)&&(sizeof(T) == 4 || sizeof(T) == 8);

class OruParamBase {
 public:
  // Of the table of locks. No reader or writer lives outside these two.
  static int32_t init(bool unused = false);
  static int32_t term();

  OruParamBase(const OruParamBase&) = delete;
  OruParamBase& operator=(const OruParamBase&) = delete;

  // kParamNotOpen if it isn't.
  int32_t close() { return file_.is_open() ? file_.Close() : kParamNotOpen; }

 protected:
  enum class Access { kRead, kWrite };
  static constexpr char kFlagFile[] = "/f0.pdb";

  OruParamBase(int32_t task_id, Access access);
  ~OruParamBase();

  // Whether this process knows that the task's last switch between the versions is on the disk. At
  // its start it knows that of no task.
  bool IsSwitchOnDisk() const;
  void NoteSwitchOnDisk(bool on_disk) const;

  // The first step of every `open`. Afterwards `path_` joins the three names without fail.
  int32_t ReadFlag();
  const char* DataPath(bool flag) { return path_.join(flag ? "/d1.pdb" : "/d0.pdb"); }
  int32_t OpenCurrent(uint32_t flags);

  OruTaskPath path_;
  ParamFile file_;
  bool flag_ = false;

 private:
  const int32_t task_id_;
  const Access access_;
  OruRWLock* lock_ = nullptr;
  int32_t lock_result_;  // why there is none
};

}  // namespace oru
