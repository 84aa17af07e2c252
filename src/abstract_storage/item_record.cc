#include "abstract_storage/item_record.h"

namespace AbstractStorage {

int32_t ReadRecord(Content& source, String& text) {
  if (const int32_t result = source.Open(platform::kReadOnlyFile, 0); result < 0) return result;
  const int32_t result = OrNoMemory([&] {
    char piece[512];
    for (int32_t size = 0;; text.append(piece, size)) {
      const int32_t read = source.Read(piece, sizeof piece, size);
      if (read < 0 || size <= 0) return read;
    }
  });
  source.Close();
  return result;
}

int32_t WriteRecord(Content& target, int32_t mode, uint16_t permission, std::string_view text) {
  if (const int32_t result = target.Open(mode, permission); result < 0) return result;
  const auto size = static_cast<int32_t>(text.size());
  int32_t done = 0;
  const int32_t written = target.Write(text.data(), size, done);
  const int32_t closed = target.Close();
  if (written < 0) return written;
  return done == size ? closed : kFailed;
}

}  // namespace AbstractStorage
