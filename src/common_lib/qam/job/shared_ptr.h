// The framework's name for std::shared_ptr. Job items and files are passed around in it.
#pragma once

#include <memory>

namespace qam::common {

template <typename T>
using SharedPtr = std::shared_ptr<T>;

}  // namespace qam::common
