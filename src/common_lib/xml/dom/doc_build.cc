// The functions of zHroDoc that build the compact form.
#include <limits>
#include <utility>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/dom/doc.h"

zHroNode zHroDoc::addElement(zHroNode parent, std::string_view name,
                             const zHroAttrList& attributes) {
  zhro::Buffer name_copy;
  if (!Hold(name, name_copy)) return reportErrorNull(zhro::kNoMemory);
  const int32_t name_index = ElementName(name);
  zhro::Buffer entries;
  if (name_index < 0 || !StoreAttributes(attributes, std::numeric_limits<size_t>::max(), entries)) {
    return 0;
  }
  return AddNode(parent, kCompactElement, static_cast<uint32_t>(name_index), std::move(entries));
}

zHResult zHroDoc::updateAttribute() {
  return compact_.FlushAttributes() ? 0 : reportError(zhro::kNoMemory);
}

int32_t zHroDoc::addTextNode(zHroNode parent, std::string_view text) {
  return addSkippedNode(parent, text, kTextNode, 0);
}

int32_t zHroDoc::addSkippedNode(zHroNode parent, std::string_view text, int32_t type,
                                int32_t entity_kind) {
  if (parent == zhro::CompactTree::kDocument) {
    reportError(zhro::kInvalidArgument);
    return kNoEntry;
  }
  auto type_byte = static_cast<uint8_t>(type);
  if (type == kEntityNode) {
    if (entity_kind == kNamedEntity) type_byte |= zhro::kIsNamedEntity;
    if (entity_kind == kCharacterEntity) type_byte |= zhro::kIsCharacterEntity;
    if (entity_kind < kNamedEntity) {
      // XML defines this name, so the node needs no text. The kind is stored in its place.
      return AddNode(parent, type_byte, static_cast<uint32_t>(entity_kind)) != 0 ? 0 : kNoEntry;
    }
  }
  const int32_t entry = StoreText(text);
  if (entry < 0 || !AddNode(parent, type_byte, static_cast<uint32_t>(entry))) return kNoEntry;
  return entry;
}

int32_t zHroDoc::addSkippedNode(std::string_view text, int32_t type) {
  const int32_t entry = StoreText(text);
  const bool added = entry >= 0 && AddNode(zhro::CompactTree::kDocument, static_cast<uint8_t>(type),
                                           static_cast<uint32_t>(entry));
  return added ? entry : kNoEntry;
}

zHResult zHroDoc::appendText(int32_t entry, std::string_view text) {
  zhro::Buffer copy;
  if (!Hold(text, copy)) return reportError(zhro::kNoMemory);
  const zHResult result = texts_.Extend(static_cast<uint32_t>(entry), text);
  return result == 0 ? 0 : reportError(result);
}

zHroNode zHroDoc::AddNode(zHroNode parent, uint8_t type_byte, uint32_t value,
                          zhro::Buffer attributes) {
  if (!IsCompact()) return reportErrorNull(zhro::kNotCompact);
  zHroNode added = 0;
  const zHResult result = compact_.Add(parent, type_byte, value, added, std::move(attributes));
  return result == 0 ? added : reportErrorNull(result);
}
