// Turns a document back into text.
#pragma once

#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/dom/doc.h"

namespace zHUtils {

inline constexpr std::string_view xmlDeclStr = "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n";

// Appends the document from its root element on to `text`, and a zero byte that its size doesn't
// count. The text is compact: no line breaks or indentation of its own. Texts and attribute values
// are written as the document holds them, so "<" and "&" in them must have been escaped before.
// kNoMemory is the one failure; `text` then holds a part.
zHResult zHToXML(const zHroDoc& document, bool declaration, zhro::Buffer& text);

}  // namespace zHUtils
