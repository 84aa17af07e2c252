// Where the process's paths lead on the host: below the device's root, or into the partition that
// is mounted there. Only the file calls of this folder use it.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <map>
#include <string>

#include "base/descriptor.h"
#include "base/no_destructor.h"
#include "base/shared_mutex.h"

namespace platform {

// kChange needs the file to be there, kCreateNew needs it not to be, kCreate takes both.
enum class Intent { kLook, kChange, kCreate, kCreateNew };

struct Place {
  int folder;        // of the host
  const char* path;  // in that folder; neither empty nor with a slash at its beginning

  // The last name of the path, and the way to it.
  const char* Name() const;
  std::string Parent() const;
};

// Opens a path in a folder of the host. "/", ".." and links lead no higher than that folder.
int32_t OpenIn(int folder, const char* path, int linux_flags, mode_t mode = 0);

class FileTree {
 public:
  static FileTree& Get();

  // A call holds it, shared with others, until it is done with a place. So nothing is unmounted
  // under it.
  base::SharedMutex lock;

  // The place of `path`. A change where nothing may be changed gives what is wrong with the path,
  // and -kReadOnly if nothing is.
  int32_t Find(const char* path, Intent intent, Place* place) const REQUIRES_SHARED(lock);
  // Whether an open file lies where nothing may be changed.
  bool IsReadOnly(int descriptor) const REQUIRES_SHARED(lock);

  // As the calls of file.h.
  int32_t Mount(const char* path, const char* device, int32_t flags) REQUIRES(lock);
  int32_t Unmount(const char* path) REQUIRES(lock);

 private:
  struct Partition {
    base::Descriptor folder;
    bool read_only = false;
  };

  friend class base::NoDestructor<FileTree>;
  FileTree();

  const base::Descriptor root_;
  // By the shortest form of their paths. A path stays here when its partition is gone: nothing
  // exists there then, whatever the root has in its place.
  std::map<std::string, Partition, std::less<>> partitions_ GUARDED_BY(lock);
};

}  // namespace platform
