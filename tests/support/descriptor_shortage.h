// Makes the test's process run out of descriptors.
#pragma once

#include <sys/resource.h>

// While this object lives, every call that needs a new descriptor fails. Open descriptors still
// work.
class DescriptorShortage {
 public:
  DescriptorShortage() {
    getrlimit(RLIMIT_NOFILE, &before_);
    // Standard input, output and error are always open. With a higher limit, a thread could open
    // something after another one has closed a descriptor; with a lower one, poll would fail.
    const rlimit none_left = {3, before_.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none_left);
  }
  ~DescriptorShortage() { setrlimit(RLIMIT_NOFILE, &before_); }
  DescriptorShortage(const DescriptorShortage&) = delete;
  DescriptorShortage& operator=(const DescriptorShortage&) = delete;

 private:
  rlimit before_;
};
