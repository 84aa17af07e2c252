// Changes a task's stored parameters (param_base.h): `open`, any number of `set`, `commit`. Nothing
// here throws.
#pragma once

#include <concepts>
#include <cstdint>
#include <string_view>
#include <type_traits>

#include "dreb/base/buffer.h"
#include "dreb/base/heap.h"
#include "dreb/base/param/param_base.h"

namespace oru {

// All or nothing: readers see none of the values before `commit`, and none ever without it.
class OruParamTransaction : public OruParamBase {
 public:
  explicit OruParamTransaction(int32_t task_id) : OruParamBase(task_id, Access::kWrite) {}

  // Makes the task's folder if it is missing, but not the folder above.
  int32_t open();

  // After a failure every later `set` and `commit` fails the same way, so a row of them needs only
  // the result of `commit` to be looked at.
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

  // After 0 the new version is on the disk. A failure leaves the old one current, unless it is that
  // of the very last step, which forces the switch to the disk. Then the next `open` does that.
  int32_t commit();

  // One-shot forms: a whole transaction for one value.
  static int32_t set(int32_t task_id, OruParamKey key, const void* value, size_t size) {
    return OneShot(task_id, key, value, size);
  }
  static int32_t set(int32_t task_id, OruParamKey key, const auto& value) {
    return OneShot(task_id, key, value);
  }

 private:
  static int32_t OneShot(int32_t task_id, OruParamKey key, const auto&... value) {
    OruParamTransaction transaction(task_id);
    if (const int32_t error = transaction.open(); error < 0) return error;
    transaction.set(key, value...);
    return transaction.commit();
  }

  int32_t ForceSwitch();
  int32_t OpenOtherVersion();
  int32_t CopyCurrentVersion();

  int32_t set_result_ = 0;
};

// Overwrites values in the current version itself. Nothing is forced to the disk, and a write that
// is cut off leaves half a value.
class OruParamFixedTransaction : public OruParamBase {
 public:
  explicit OruParamFixedTransaction(int32_t task_id) : OruParamBase(task_id, Access::kWrite) {}

  int32_t open();
  // kParamNotFound; kParamSizeDiffers unless the value fills the room that the key has.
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
