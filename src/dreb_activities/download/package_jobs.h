// The jobs that a package download runs on the transfer engine's job thread.
#pragma once

#include <cstdint>

#include "dreb/base/cancel.h"
#include "dreb/base/heap.h"

namespace oru {

// Queues a search for a title's patches, and doesn't wait for it. Throws std::bad_alloc if there is
// no memory.
int32_t RequestPatchCheck(const orustring& title_id);

// Queues a job that reserves a file's blocks, and waits until the job has ended. On this processor
// the job never succeeds (dreb/engine/jobs/job_truncate.h). Returns kCanceled if the token is
// cancelled. The token may be null. Throws std::bad_alloc if there is no memory.
int32_t RequestUfsTruncate(const orustring& path, uint64_t size, const OruCancel* cancel);

}  // namespace oru
