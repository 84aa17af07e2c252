// Reads a task's stored parameters (param_base.h). It never writes to the disk and never throws.
//
// A `get` returns 0, kParamNotFound, kParamTooLong, kNoMemory or kParamIoFailed. It also returns
// kParamIoFailed if `open` hasn't succeeded. Texts, vectors and buffers change only on success.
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

  // Returns the kernel layer's code if the task has no parameters.
  int32_t open();

  // Reads a value of up to `capacity` bytes. If the value is shorter, the other bytes stay
  // unchanged. If a 64-bit number may have been stored with 32 bits, set `value` to 0 first.
  int32_t get(OruParamKey key, void* value, size_t capacity) const;
  int32_t get(OruParamKey key, ParamNumber auto& value) const {
    return get(key, &value, sizeof value);
  }
  // Only the value 1 is read as true.
  int32_t get(OruParamKey key, bool& value) const;
  int32_t get(OruParamKey key, OruBuffer& value) const;
  int32_t get(OruParamKey key, orustring& value) const { return getElements(key, value); }
  // Reads whole elements. Any bytes after the last whole one are dropped.
  template <typename T>
  int32_t get(OruParamKey key, oruvector<T>& value) const {
    static_assert(std::is_trivially_copyable_v<T>);
    return getElements(key, value);
  }

  // Reads one value with a temporary reader, so it takes the task's lock.
  static int32_t get(int32_t task_id, OruParamKey key, void* value, size_t capacity) {
    return oneShot(task_id, key, value, capacity);
  }
  // Reads one value with a temporary reader, so it takes the task's lock.
  static int32_t get(int32_t task_id, OruParamKey key, auto& value) {
    return oneShot(task_id, key, value);
  }
  // Reads one value with a temporary reader. If the key is missing, stores `fallback` and returns
  // 0. A missing task is still an error.
  template <typename T>
  requires std::is_arithmetic_v<T>
  static int32_t get(int32_t task_id, OruParamKey key, T& value, std::type_identity_t<T> fallback) {
    const int32_t result = oneShot(task_id, key, value);
    if (result != kParamNotFound) return result;
    value = fallback;
    return 0;
  }

 private:
  static int32_t oneShot(int32_t task_id, OruParamKey key, auto&... target) {
    OruParamExtraction reader(task_id);
    const int32_t result = reader.open();
    return result < 0 ? result : reader.get(key, target...);
  }

  template <typename Container>
  int32_t getElements(OruParamKey key, Container& elements) const {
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
