// Writes a document as XML text.
#pragma once

#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/dom/doc.h"

namespace zHUtils {

// The line with which an XML text begins, if the caller of zHToXML wants it.
inline constexpr std::string_view xmlDeclStr = "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n";

// Appends the root element with everything in it to `text`, and in a writable document also the
// nodes after it. A zero byte follows that isn't counted in the size of `text`. No line breaks or
// indentation are added.
//
// Texts and attribute values are written as they are. If they may contain "<" or "&", the caller
// has to replace these with "&lt;" and "&amp;" before putting the texts into the document.
//
// Returns 0 or kNoMemory. In the latter case `text` contains only a part of the document.
zHResult zHToXML(const zHroDoc& document, bool declaration, zhro::Buffer& text);

}  // namespace zHUtils
