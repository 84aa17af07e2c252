// Reads a whole document from memory or from a file.
#pragma once

#include <memory>
#include <string_view>

#include "common_lib/xml/dom/doc.h"

namespace zHUtils {

// On success `document` is the one that was read, in its read-only form, else null.
zHResult GetDocumentFromBuffer(std::string_view text, std::unique_ptr<zHroDoc>& document);
// kNoMemory also when the file can't be read.
zHResult GetDocument(const char* path, std::unique_ptr<zHroDoc>& document);

}  // namespace zHUtils
