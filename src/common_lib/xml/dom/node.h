// What both forms of a document say about a node.
//
// A node's record begins with its type byte: a code in the low four bits, flags above it. So does
// an attribute's entry, and a handle of either can be asked what it is.
#pragma once

#include <cstdint>

// A node of one document: its offset in the compact form, its address in the writable one. 0 is no
// node. The entries of an element's attributes have handles too.
using zHroNode = uintptr_t;

// What GetNodeType answers.
enum zHroNodeType : int32_t {
  kDocumentNode = 0,
  kAttributeNode = 1,
  kEntityNode = 2,
  kCompactElement = 4,
  kWritableElement = 5,
  kCDataNode = 7,
  kTextNode = 8,
  kDoctypeNode = 15,
  kInstructionNode = 23,
  kCommentNode = 31,
};

// What GetEntityType answers. Smaller ones are built in: & " < > ' from 0 on.
enum zHroEntityType : int32_t {
  kNamedEntity = 5,
  kCharacterEntity = 6,  // a numeric reference
};

namespace zhro {

// Flags of elements, and kHasSibling of every node.
constexpr uint8_t kHasChildren = 0x10;
constexpr uint8_t kHasSibling = 0x20;
constexpr uint8_t kHasAttributes = 0x40;

// Flags of entity references. Those without either are built in and have no text but their kind.
constexpr uint8_t kIsNamedEntity = 0x10;
constexpr uint8_t kIsCharacterEntity = 0x40;

// Codes 7 and 15 have one bit more.
constexpr int32_t NodeType(uint8_t type_byte) {
  return type_byte & ((type_byte & 0x07) == 0x07 ? 0x1F : 0x0F);
}

constexpr bool IsElement(int32_t type) {
  return type == kCompactElement || type == kWritableElement;
}

// Of the nodes before the root element.
constexpr bool IsDeclaration(uint8_t type_byte) { return (type_byte & 0x07) == 0x07; }

}  // namespace zhro
