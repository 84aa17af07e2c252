// The jobs that a package download gives to the engine's job thread.
#pragma once

#include <cstdint>

#include "dreb/base/cancel.h"
#include "dreb/base/heap.h"

namespace oru {

// Queues the search for a title's patches, and doesn't wait for it. Throws std::bad_alloc if there
// is no memory.
int32_t RequestPatchCheck(const orustring& title_id);

// Has a file's blocks set aside, and waits until the job has ended. On this processor that always
// fails with kNotSupported (dreb/engine/jobs/job_truncate.h). Returns kCanceled if the token is
// cancelled meanwhile. The token may be null. Throws std::bad_alloc if there is no memory.
int32_t RequestUfsTruncate(const orustring& path, uint64_t size, const OruCancel* cancel);

}  // namespace oru
