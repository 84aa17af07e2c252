// Finds the place on the host that a path of the process stands for. The place is below the
// device's root, or in a partition that is mounted there. Only the file calls (file.cc) use this.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <map>
#include <string>

#include "base/descriptor.h"
#include "base/no_destructor.h"
#include "base/shared_mutex.h"

namespace platform {

// What a call is going to do with the file at a path.
enum class Intent {
  kLook,      // only read it
  kChange,    // change or remove it: it must exist
  kCreate,    // change it, or create it if it doesn't exist
  kCreateNew  // create it: it must not exist
};

struct Place {
  int folder;        // the descriptor of a folder on the host
  const char* path;  // in that folder; neither empty nor with a slash at its beginning

  // Returns the last name of the path.
  const char* Name() const;
  // Returns the path without its last name, or "." if it has only one.
  std::string Parent() const;
};

// Opens a path in a folder of the host. "/", ".." and links lead no higher than that folder.
int32_t OpenIn(int folder, const char* path, int linux_flags, mode_t mode = 0);

class FileTree {
 public:
  static FileTree& Get();

  // All file calls share this lock, and each holds it until it has finished. Mounting and
  // unmounting take it exclusively, so no partition disappears while a call works in it.
  base::SharedMutex lock;

  // Finds the place that `path` stands for. In a partition that is mounted read-only, every intent
  // but kLook fails. The result is the error that a writable partition would return too (-kNoEntry,
  // for example), or else -kReadOnly.
  int32_t Find(const char* path, Intent intent, Place* place) const REQUIRES_SHARED(lock);
  // Returns whether an open file is in a partition that is mounted read-only.
  bool IsReadOnly(int descriptor) const REQUIRES_SHARED(lock);

  // Does the work of Mount in file.h.
  int32_t Mount(const char* path, const char* device, int32_t flags) REQUIRES(lock);
  // Does the work of Unmount in file.h.
  int32_t Unmount(const char* path) REQUIRES(lock);

 private:
  struct Partition {
    base::Descriptor folder;
    bool read_only = false;
  };

  friend class base::NoDestructor<FileTree>;
  FileTree();

  const base::Descriptor root_;
  // The partitions, each under the shortest form of its path. An unmounted one stays here without a
  // folder. That tells Find that nothing exists at this path, whatever the root has there.
  std::map<std::string, Partition, std::less<>> partitions_ GUARDED_BY(lock);
};

}  // namespace platform
