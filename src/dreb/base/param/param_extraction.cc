#include "dreb/base/param/param_extraction.h"

#include "platform/file.h"

namespace oru {

int32_t OruParamExtraction::open() { return openCurrent(platform::kReadOnlyFile); }

int32_t OruParamExtraction::get(OruParamKey key, void* value, size_t capacity) const {
  ParamFile::Chunk chunk;
  if (const int32_t error = file_.Find(key, &chunk); error < 0) return error;
  return chunk.length > capacity ? kParamTooLong : file_.ReadValue(chunk, value);
}

int32_t OruParamExtraction::get(OruParamKey key, bool& value) const {
  uint32_t word = 0;
  const int32_t result = get(key, word);
  if (result == 0) value = word == 1;
  return result;
}

int32_t OruParamExtraction::get(OruParamKey key, OruBuffer& value) const {
  ParamFile::Chunk chunk;
  OruBuffer bytes;
  int32_t result = file_.Find(key, &chunk);
  if (result == 0) result = bytes.resize(chunk.length);
  if (result == 0) result = file_.ReadValue(chunk, bytes.data());
  if (result == 0) value.swap(bytes);
  return result;
}

}  // namespace oru
