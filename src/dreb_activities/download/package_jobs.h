// What a package download has the engine's job thread do. Both throw like a container.
#pragma once

#include <cstdint>

#include "dreb/base/cancel.h"
#include "dreb/base/heap.h"

namespace oru {

// Queues the search for a title's patches, and doesn't wait for it.
int32_t RequestPatchCheck(const orustring& title_id);

// Gives the file that length, and waits until the job has ended. kCanceled once the token, which
// may be null, is cancelled.
int32_t RequestUfsTruncate(const orustring& path, uint64_t size, const OruCancel* cancel);

}  // namespace oru
