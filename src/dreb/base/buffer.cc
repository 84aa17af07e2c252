#include "dreb/base/buffer.h"

#include <algorithm>
#include <cstdio>

#include "dreb/base/dreb_error.h"

namespace oru {

int32_t OruBuffer::resize(uint64_t size) {
  if (size == 0) {
    OruHeap::free(detach());
    return 0;
  }
  void* block = size <= SIZE_MAX ? OruHeap::realloc(begin_, size) : nullptr;
  if (block == nullptr) return kNoMemory;
  begin_ = static_cast<uint8_t*>(block);
  size_ = size;
  return 0;
}

int32_t OruBuffer::format(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int32_t result = vformat(format, arguments);
  va_end(arguments);
  return result;
}

int32_t OruBuffer::vformat(const char* format, va_list arguments) {
  va_list measured;
  va_copy(measured, arguments);
  const int length = vsnprintf(nullptr, 0, format, measured);
  va_end(measured);
  if (length < 0) return length;
  OruBuffer text;
  if (const int32_t error = text.resize(size_t{1} + length); error < 0) return error;
  vsnprintf(reinterpret_cast<char*>(text.data()), text.size(), format, arguments);
  swap(text);
  return 0;
}

int32_t OruBuffer::replaceFrom(size_t kept, const void* data, size_t size) {
  OruBuffer fresh;
  if (size > SIZE_MAX - kept || fresh.resize(kept + size) < 0) return kNoMemory;
  std::copy_n(static_cast<const uint8_t*>(data), size, std::copy_n(begin_, kept, fresh.begin_));
  swap(fresh);
  return 0;
}

}  // namespace oru
