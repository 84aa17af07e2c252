// The types of nodes, and how they are stored.
//
// In both forms of a document (doc.h) a node begins with its type byte. The low four bits are the
// node's type, the others are flags. The entry of an attribute begins with such a byte too, so the
// type of whatever a zHroNode refers to is always known.
#pragma once

#include <cstdint>

// Refers to a node or an attribute of a document: by its offset in the compact form, by its address
// in the writable one. 0 refers to no node.
using zHroNode = uintptr_t;

// The types of nodes, as zHroDoc::GetNodeType returns them.
enum zHroNodeType : int32_t {
  kDocumentNode = 0,
  kAttributeNode = 1,
  kEntityNode = 2,
  kCompactElement = 4,   // an element in a compact document
  kWritableElement = 5,  // an element in a writable document
  kCDataNode = 7,
  kTextNode = 8,
  kDoctypeNode = 15,
  kInstructionNode = 23,
  kCommentNode = 31,
};

// The kinds of references, as zHroDoc::GetEntityType returns them. The numbers 0 to 4 stand for the
// names that XML defines: those of & " < > '.
enum zHroEntityType : int32_t {
  kNamedEntity = 5,      // any other name, as in "&name;"
  kCharacterEntity = 6,  // the number of a character, as in "&#65;"
};

namespace zhro {

// A flag of the type byte in a compact document: the element has children.
constexpr uint8_t kHasChildren = 0x10;
// A flag of the type byte in a compact document: the node has a next sibling.
constexpr uint8_t kHasSibling = 0x20;
// A flag of the type byte in a compact document: the element has attributes.
constexpr uint8_t kHasAttributes = 0x40;

// A flag of the type byte of a reference: it is a kNamedEntity.
constexpr uint8_t kIsNamedEntity = 0x10;
// A flag of the type byte of a reference: it is a kCharacterEntity.
constexpr uint8_t kIsCharacterEntity = 0x40;

// Returns the zHroNodeType in a type byte. If the low four bits are 7 or 15, the fifth belongs to
// the type too.
constexpr int32_t NodeType(uint8_t type_byte) {
  return type_byte & ((type_byte & 0x07) == 0x07 ? 0x1F : 0x0F);
}

constexpr bool IsElement(int32_t type) {
  return type == kCompactElement || type == kWritableElement;
}

// Returns whether a node at the top of a document is an instruction or a declaration, and not the
// root element.
constexpr bool IsDeclaration(uint8_t type_byte) { return (type_byte & 0x07) == 0x07; }

}  // namespace zhro
