// The record of a local folder or file is a text, whose lines all end with a line feed:
//
//   AbstractStorage
//   0                  the service
//   3                  the item's type; 2 for a folder
//   /user/a.jpg
//   jpg                a file's extension, which may be empty; a folder has no such line
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "abstract_storage/content.h"

namespace AbstractStorage {

// Writes the record of an item. Returns kFailed if its path has a line feed in it.
int32_t WriteLocalRecord(Content& target, const Item& item, std::string_view extension = {});

// Reads a record of that type. Returns kFailed if it is incomplete or of another type; then `path`
// and `extension` stay as they are.
int32_t ReadLocalRecord(Content& source, ItemType type, String& path, String& extension);

// Removes the first three lines of a record from `text`, and returns the item's type. Returns
// nothing if the text isn't such a record.
std::optional<ItemType> TakeLocalRecordHead(std::string_view& text);

}  // namespace AbstractStorage
