#include "base/mutex.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

// This test can fail only under the thread sanitizer, which reports locks that are taken in
// different orders.
TEST(Mutex, InheritsNoOrderFromTheOneThatStoodInItsPlace) {
  std::optional<base::Mutex> a(std::in_place);
  std::optional<base::RecursiveMutex> b(std::in_place);
  {
    base::Lock first(*a);
    base::Lock second(*b);
  }
  a.emplace();
  b.emplace();
  base::Lock first(*b);
  base::Lock second(*a);
}

}  // namespace
