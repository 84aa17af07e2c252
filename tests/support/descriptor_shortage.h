// Puts the test's process into the state in which it can open nothing more.
#pragma once

#include <fcntl.h>
#include <sys/resource.h>

#include "base/descriptor.h"

// While this object lives, every call that needs a new descriptor fails. Open descriptors still
// work.
class DescriptorShortage {
 public:
  DescriptorShortage() {
    getrlimit(RLIMIT_NOFILE, &before_);
    const base::Descriptor next(open("/dev/null", O_RDONLY | O_CLOEXEC));
    const rlimit none_left = {static_cast<rlim_t>(next.get()), before_.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none_left);
  }
  ~DescriptorShortage() { setrlimit(RLIMIT_NOFILE, &before_); }
  DescriptorShortage(const DescriptorShortage&) = delete;
  DescriptorShortage& operator=(const DescriptorShortage&) = delete;

 private:
  rlimit before_;
};
