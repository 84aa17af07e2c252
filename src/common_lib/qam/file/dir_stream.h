// An open folder of the host, as readdir wants it.
#pragma once

#include <dirent.h>

#include <cstdint>
#include <memory>

namespace qam {

struct DirCloser {
  void operator()(DIR* stream) const { closedir(stream); }
};
using DirStream = std::unique_ptr<DIR, DirCloser>;

// Takes what an opening call returned. Null for a failure.
DirStream ToDirStream(int32_t folder);

}  // namespace qam
