// Changes a task's stored parameters (param_base.h): `open`, any number of `set`, then `commit`.
// Nothing here throws.
#pragma once

#include <concepts>
#include <cstdint>
#include <string_view>
#include <type_traits>

#include "dreb/base/buffer.h"
#include "dreb/base/heap.h"
#include "dreb/base/param/param_base.h"

namespace oru {

// Changes all values at once, or none: readers see the new values only after `commit`. A
// transaction that ends without `commit` has changed nothing.
class OruParamTransaction : public OruParamBase {
 public:
  explicit OruParamTransaction(int32_t task_id) : OruParamBase(task_id, Access::kWrite) {}

  // Creates the task's folder if it is missing, but not its parent.
  int32_t open();

  // After a failure, every later `set` and `commit` returns the same error. A caller can therefore
  // set any number of values, and check only the result of `commit`.
  int32_t set(OruParamKey key, const void* value, size_t size);
  int32_t set(OruParamKey key, ParamNumber auto value) { return set(key, &value, sizeof value); }
  int32_t set(OruParamKey key, std::same_as<bool> auto value) { return set(key, int32_t{value}); }
  int32_t set(OruParamKey key, std::string_view text) { return set(key, text.data(), text.size()); }
  int32_t set(OruParamKey key, const OruBuffer& bytes) {
    return set(key, bytes.data(), bytes.size());
  }
  template <typename T>
  int32_t set(OruParamKey key, const oruvector<T>& elements) {
    static_assert(std::is_trivially_copyable_v<T>);
    return set(key, elements.data(), elements.size() * sizeof(T));
  }

  // Returns 0 if the new values are on the disk. After a failure readers see the old ones, with one
  // exception: the last step forces the switch between the versions to the disk, and if only that
  // fails, readers see the new ones. The next transaction's `open` repeats the step.
  int32_t commit();

  // Changes one value in a temporary transaction, so it takes the task's lock.
  static int32_t set(int32_t task_id, OruParamKey key, const void* value, size_t size) {
    return oneShot(task_id, key, value, size);
  }
  // Changes one value in a temporary transaction, so it takes the task's lock.
  static int32_t set(int32_t task_id, OruParamKey key, const auto& value) {
    return oneShot(task_id, key, value);
  }

 private:
  static int32_t oneShot(int32_t task_id, OruParamKey key, const auto&... value) {
    OruParamTransaction transaction(task_id);
    if (const int32_t error = transaction.open(); error < 0) return error;
    transaction.set(key, value...);
    return transaction.commit();
  }

  int32_t forceSwitch();
  int32_t openOtherVersion();
  int32_t copyCurrentVersion();

  int32_t set_result_ = 0;
};

// Overwrites values in the current version itself, which is faster. Nothing is forced to the disk,
// and an interrupted write leaves a damaged value.
class OruParamFixedTransaction : public OruParamBase {
 public:
  explicit OruParamFixedTransaction(int32_t task_id) : OruParamBase(task_id, Access::kWrite) {}

  int32_t open();
  // Returns kParamNotFound for a key without a value, and kParamSizeDiffers unless `size` is
  // exactly the capacity of the value's chunk.
  int32_t set(OruParamKey key, const void* value, size_t size);
  int32_t set(OruParamKey key, const OruBuffer& bytes) {
    return set(key, bytes.data(), bytes.size());
  }
  int32_t commit() { return close(); }

  static int32_t set(int32_t task_id, OruParamKey key, const void* value, size_t size);
  static int32_t set(int32_t task_id, OruParamKey key, const OruBuffer& bytes) {
    return set(task_id, key, bytes.data(), bytes.size());
  }
};

}  // namespace oru
