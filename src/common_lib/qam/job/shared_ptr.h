// The pointer in which job items, files and the like are handed around.
//
// The object goes with its last pointer, on whichever thread drops that. Copies of one pointer may
// be made and dropped by several threads at once; a single pointer variable is not for two threads.
#pragma once

#include <memory>

namespace qam::common {

template <typename T>
using SharedPtr = std::shared_ptr<T>;

}  // namespace qam::common
