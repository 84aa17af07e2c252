// An open folder for Linux's readdir(). It is closed when its pointer is destroyed.
#pragma once

#include <dirent.h>

#include <cstdint>
#include <memory>

namespace qam {

struct DirCloser {
  void operator()(DIR* stream) const { closedir(stream); }
};
using DirStream = std::unique_ptr<DIR, DirCloser>;

// Makes a stream from `folder`, the descriptor of an open folder, and takes ownership of it.
// Returns null if that fails, or if `folder` is negative because the folder couldn't be opened.
DirStream ToDirStream(int32_t folder);

}  // namespace qam
