// A content as the place of an item's record. It is opened and closed here, and its failures are
// passed on.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/content.h"

namespace AbstractStorage {

// Appends all that `source` holds.
int32_t ReadRecord(Content& source, String& text);

// kFailed when `target` takes only a part.
int32_t WriteRecord(Content& target, int32_t mode, uint16_t permission, std::string_view text);

}  // namespace AbstractStorage
