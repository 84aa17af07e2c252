// An array that can grow, for values without a destructor. Its memory comes from the parser core
// (core/memory.h). If there is no memory, Append returns false and the array stays as it was.
#pragma once

#include <cstddef>
#include <span>
#include <type_traits>

#include "common_lib/xml/core/buffer.h"

namespace zhro {

template <typename T>
requires std::is_trivially_copyable_v<T>
class Array {
 public:
  [[nodiscard]] bool Append(const T& value) {
    return bytes_.Append({reinterpret_cast<const char*>(&value), sizeof(T)});
  }
  void RemoveLast() { bytes_.set_size(bytes_.size() - sizeof(T)); }

  size_t size() const { return bytes_.size() / sizeof(T); }
  bool empty() const { return bytes_.size() == 0; }
  T& operator[](size_t index) { return values()[index]; }
  const T& operator[](size_t index) const { return values()[index]; }
  T& back() { return values().back(); }
  std::span<T> values() { return {reinterpret_cast<T*>(bytes_.data()), size()}; }
  std::span<const T> values() const { return {reinterpret_cast<const T*>(bytes_.data()), size()}; }

 private:
  Buffer bytes_;
};

}  // namespace zhro
