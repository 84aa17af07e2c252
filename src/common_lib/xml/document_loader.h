// Turns an XML text in memory or in a file into a document (dom/doc.h). Nothing in this process
// calls it.
#pragma once

#include <memory>
#include <string_view>

#include "common_lib/xml/dom/doc.h"

namespace zHUtils {

// Reads a text in memory. `document` becomes the document, which is read-only, or null if the text
// has an error.
zHResult GetDocumentFromBuffer(std::string_view text, std::unique_ptr<zHroDoc>& document);
// Reads the file at `path`. `document` becomes the document, which is read-only, or null. If the
// file can't be read, the result is kNoMemory.
zHResult GetDocument(const char* path, std::unique_ptr<zHroDoc>& document);

}  // namespace zHUtils
