// A local folder or content as text. Each line ends with a line feed:
//
//   AbstractStorage
//   0                  the service
//   3                  the item's type; 2 for a folder
//   /user/a.jpg
//   jpg                a content's extension, which may be empty; a folder has no such line
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "abstract_storage/content.h"

namespace AbstractStorage {

// kFailed for a path with a line feed in it.
int32_t WriteLocalRecord(Content& target, const Item& item, std::string_view extension = {});

// kFailed for what is not a whole record of that type; `path` and `extension` then stay.
int32_t ReadLocalRecord(Content& source, ItemType type, String& path, String& extension);

// Takes the first three lines off `text` and gives the type. Nothing for another kind of text.
std::optional<ItemType> TakeLocalRecordHead(std::string_view& text);

}  // namespace AbstractStorage
