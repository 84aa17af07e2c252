// Reads and writes the record of an item (Serializable). A record is stored in a Content, such as a
// file. The functions open and close it, and return its error codes.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/content.h"

namespace AbstractStorage {

// Appends everything in `source` to `text`.
int32_t ReadRecord(Content& source, String& text);

// Writes `text` to `target`. Returns kFailed if only a part could be written.
int32_t WriteRecord(Content& target, int32_t mode, uint16_t permission, std::string_view text);

}  // namespace AbstractStorage
