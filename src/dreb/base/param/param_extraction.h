// Reads a task's stored parameters (param_base.h). It never writes and never throws.
//
// A `get` gives 0, kParamNotFound, kParamTooLong, kNoMemory or kParamIoFailed, which is also the
// answer without a successful `open`. Texts, vectors and buffers change only on success.
#pragma once

#include <cstdint>
#include <type_traits>

#include "common_lib/frame/no_memory.h"
#include "dreb/base/buffer.h"
#include "dreb/base/heap.h"
#include "dreb/base/param/param_base.h"

namespace oru {

class OruParamExtraction : public OruParamBase {
 public:
  explicit OruParamExtraction(int32_t task_id) : OruParamBase(task_id, Access::kRead) {}

  // The kernel layer's code for a task that has no parameters.
  int32_t open();

  // A shorter value leaves the rest of `value` alone: clear a 64-bit number before a 32-bit value
  // may be read into it.
  int32_t get(OruParamKey key, void* value, size_t capacity) const;
  int32_t get(OruParamKey key, ParamNumber auto& value) const {
    return get(key, &value, sizeof value);
  }
  // True is exactly 1.
  int32_t get(OruParamKey key, bool& value) const;
  int32_t get(OruParamKey key, OruBuffer& value) const;
  int32_t get(OruParamKey key, orustring& value) const { return GetElements(key, value); }
  // Whole elements; bytes beyond the last are dropped.
  template <typename T>
  int32_t get(OruParamKey key, oruvector<T>& value) const {
    static_assert(std::is_trivially_copyable_v<T>);
    return GetElements(key, value);
  }

  // One-shot forms: lock, open, read, unlock.
  static int32_t get(int32_t task_id, OruParamKey key, void* value, size_t capacity) {
    return OneShot(task_id, key, value, capacity);
  }
  static int32_t get(int32_t task_id, OruParamKey key, auto& value) {
    return OneShot(task_id, key, value);
  }
  // `fallback` stands in for a missing key, not for a missing task.
  template <typename T>
  requires std::is_arithmetic_v<T>
  static int32_t get(int32_t task_id, OruParamKey key, T& value, std::type_identity_t<T> fallback) {
    const int32_t result = OneShot(task_id, key, value);
    if (result != kParamNotFound) return result;
    value = fallback;
    return 0;
  }

 private:
  static int32_t OneShot(int32_t task_id, OruParamKey key, auto&... target) {
    OruParamExtraction reader(task_id);
    const int32_t result = reader.open();
    return result < 0 ? result : reader.get(key, target...);
  }

  template <typename Container>
  int32_t GetElements(OruParamKey key, Container& elements) const {
    using Element = typename Container::value_type;
    OruBuffer bytes;
    if (const int32_t error = get(key, bytes); error < 0) return error;
    return frame::OrNoMemory(kNoMemory, [&] {
      const auto* first = reinterpret_cast<const Element*>(bytes.data());
      elements = Container(first, first + bytes.size() / sizeof(Element));
      return 0;
    });
  }
};

}  // namespace oru
