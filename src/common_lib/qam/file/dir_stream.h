// An open folder, as Linux's readdir() reads it, that is closed with its pointer.
#pragma once

#include <dirent.h>

#include <cstdint>
#include <memory>

namespace qam {

struct DirCloser {
  void operator()(DIR* stream) const { closedir(stream); }
};
using DirStream = std::unique_ptr<DIR, DirCloser>;

// Makes a stream of an open folder. `folder` is a descriptor, which belongs to the stream from now
// on, or the negative result of a call that couldn't open the folder. Returns null then.
DirStream ToDirStream(int32_t folder);

}  // namespace qam
