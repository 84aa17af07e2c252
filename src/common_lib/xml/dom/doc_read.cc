// The functions of zHroDoc that read a document.
#include <memory>
#include <new>

#include "common_lib/xml/dom/attribute_entry.h"
#include "common_lib/xml/dom/doc.h"
#include "common_lib/xml/dom/node_list.h"

using zhro::Handle;
using zhro::NodeAt;

zHroNode zHroDoc::GetDocRoot() const {
  if (!read_only_) return Handle(root_holder_.get());
  return IsCompact() ? zhro::CompactTree::kDocument : 0;
}

zHroNode zHroDoc::GetRoot() const { return GetChild(GetDocRoot()); }

zHroNode zHroDoc::GetChild(zHroNode node) const {
  if (read_only_) return compact_.Child(node);
  const zHroNODE* record = NodeAt(node);
  return record ? Handle(record->first_child) : 0;
}

zHroNode zHroDoc::GetSibling(zHroNode node) const {
  if (read_only_) return compact_.Sibling(node);
  const zHroNODE* record = NodeAt(node);
  return record ? Handle(record->next) : 0;
}

zHroNode zHroDoc::GetLastChild(zHroNode node) const {
  if (read_only_) return compact_.LastChild(node);
  const zHroNODE* record = NodeAt(node);
  return record ? Handle(record->last_child) : 0;
}

zHroNode zHroDoc::GetParent(zHroNode node) {
  if (node == 0) return reportErrorNull(zhro::kInvalidArgument);
  status_ = 0;
  const zHroNode root = GetRoot();
  if (node == root) return 0;
  zHroNode parent = 0;
  if (read_only_) {
    parent = compact_.Parent(node);
  } else if (const zHroNODE* top = NodeAt(node)) {
    // A node that isn't below the root element (it was created or removed) counts as one without a
    // parent.
    parent = Handle(top->parent);
    while (top->parent && Handle(top) != root) top = top->parent;
    if (Handle(top) != root) parent = 0;
  }
  return parent != 0 ? parent : reportErrorNull(zhro::kNodeNotFound);
}

bool zHroDoc::HasChildNodes(zHroNode node) const { return GetChild(node) != 0; }

int32_t zHroDoc::GetNodeType(zHroNode node) const { return zhro::NodeType(TypeByte(node)); }

const char* zHroDoc::GetNodeName(zHroNode node) const {
  if (zhro::IsElement(GetNodeType(node))) return element_names_.name(Value(node));
  const char* text = GetText(node);
  return text ? text : GetSkippedText(node);
}

const char* zHroDoc::GetText(zHroNode node) const {
  return GetNodeType(node) == kTextNode ? TextOf(node) : nullptr;
}

const char* zHroDoc::GetSkippedText(zHroNode node) const {
  switch (GetNodeType(node)) {
    case kCDataNode:
    case kInstructionNode:
    case kDoctypeNode:
    case kCommentNode:
      return TextOf(node);
    default:
      return nullptr;
  }
}

int32_t zHroDoc::GetEntityType(zHroNode node) const {
  if (GetNodeType(node) != kEntityNode) return zhro::kNotCompact;
  const uint8_t type = TypeByte(node);
  if (type & zhro::kIsNamedEntity) return kNamedEntity;
  if (type & zhro::kIsCharacterEntity) return kCharacterEntity;
  return static_cast<int32_t>(Value(node));
}

const char* zHroDoc::GetEntity(zHroNode node) const {
  return GetEntityType(node) >= kNamedEntity ? TextOf(node) : nullptr;
}

zHroNode zHroDoc::GetXMLMeta() const {
  constexpr zHroNode kFirst = zhro::CompactTree::kFirstNode;
  return zhro::IsDeclaration(compact_.type_byte(kFirst)) ? kFirst : 0;
}

zHroNode zHroMetaNode::GetNextNode() const {
  const zHroNode next = document_.compact_.Next(node_);
  return zhro::IsDeclaration(document_.compact_.type_byte(next)) ? next : 0;
}

bool zHroDoc::HasAttributes(zHroNode node) const { return GetFirstAttr(node) != 0; }

zHroNode zHroDoc::GetFirstAttr(zHroNode node) const {
  if (read_only_) return compact_.FirstAttribute(node);
  const zHroNODE* record = NodeAt(node);
  return record && record->attributes.size() > 0
             ? reinterpret_cast<zHroNode>(record->attributes.data())
             : 0;
}

zHroNode zHroDoc::GetNextAttr(zHroNode attr) const {
  const char* entry = AttributeAt(attr);
  if (!entry) return 0;
  const char* next = zhro::ReadAttribute(entry).end;
  return zhro::IsAttribute(next) ? attr + static_cast<zHroNode>(next - entry) : 0;
}

const char* zHroDoc::GetAttrName(zHroNode attr) const {
  const char* entry = AttributeAt(attr);
  return entry ? attribute_names_.name(zhro::ReadAttribute(entry).name) : nullptr;
}

const char* zHroDoc::GetAttrValue(zHroNode attr) const {
  const char* entry = AttributeAt(attr);
  return entry ? texts_.text(zhro::ReadAttribute(entry).value).data() : nullptr;
}

const char* zHroDoc::GetAttribute(zHroNode node, std::string_view name) const {
  return GetAttrValue(FindAttribute(node, name));
}

zHroNode zHroDoc::FindAttribute(zHroNode node, std::string_view name) const {
  zHroNode attr = GetFirstAttr(node);
  while (attr != 0 && name != GetAttrName(attr)) attr = GetNextAttr(attr);
  return attr;
}

zHroNodeList* zHroDoc::GetChildNodes(zHroNode node) {
  return ListOf(GetChild(node), &zHroDoc::GetSibling);
}

zHroNodeList* zHroDoc::GetAttributes(zHroNode node) {
  return ListOf(GetFirstAttr(node), &zHroDoc::GetNextAttr);
}

zHroNodeList* zHroDoc::ListOf(zHroNode first, zHroNode (zHroDoc::*next)(zHroNode) const) const {
  std::unique_ptr<zHroNodeList> list(new (std::nothrow) zHroNodeList);
  if (!list) return nullptr;
  list->Initialize(*this);
  for (zHroNode node = first; node != 0; node = (this->*next)(node)) {
    if (!list->InsertLast(node)) return nullptr;
  }
  return list.release();
}

zHroNodeList* zHroDoc::GetElementsByTagName(zHroNode node, const char* name) {
  return node != 0 && name ? FindElements(node, name) : nullptr;
}

zHResult zHroDoc::GetElementsByTagName2(zHroNode node, const char* name, int32_t length,
                                        zHroNodeList** list) {
  *list = nullptr;
  if (node == 0 || !name || length <= 0) return zhro::kInvalidArgument;
  *list = FindElements(node, {name, static_cast<size_t>(length)});
  return *list ? 0 : zhro::kNoMemory;
}

zHroNodeList* zHroDoc::FindElements(zHroNode top, std::string_view name) const {
  std::unique_ptr<zHroNodeList> list(new (std::nothrow) zHroNodeList);
  if (!list) return nullptr;
  list->Initialize(*this);
  const zHroNode end = After(top);
  for (zHroNode node = top; node != end; node = Next(node)) {
    const bool wanted =
        zhro::IsElement(GetNodeType(node)) && (name == "*" || name == GetNodeName(node));
    if (wanted && !list->InsertLast(node)) return nullptr;
  }
  return list.release();
}

uint32_t zHroDoc::GetStructSize() const { return static_cast<uint32_t>(structure().size()); }

uint32_t zHroDoc::GetCharTableSize() const { return static_cast<uint32_t>(texts_.bytes().size()); }

uint32_t zHroDoc::GetElementTableSize() const {
  return static_cast<uint32_t>(element_names_.bytes().size());
}

uint32_t zHroDoc::GetAttributeTableSize() const {
  return static_cast<uint32_t>(attribute_names_.bytes().size());
}

zHroNode zHroDoc::Next(zHroNode node) const {
  if (read_only_) return compact_.Next(node);
  const zHroNode child = GetChild(node);
  return child != 0 ? child : After(node);
}

zHroNode zHroDoc::After(zHroNode node) const {
  if (read_only_) return compact_.After(node);
  const zHroNODE* record = NodeAt(node);
  while (record && !record->next) record = record->parent;
  return record ? Handle(record->next) : 0;
}

uint8_t zHroDoc::TypeByte(zHroNode node) const {
  if (read_only_) return compact_.type_byte(node);
  return node != 0 ? *reinterpret_cast<const uint8_t*>(node) : 0;
}

uint32_t zHroDoc::Value(zHroNode node) const {
  return read_only_ ? compact_.value(node) : NodeAt(node)->value;
}

const char* zHroDoc::AttributeAt(zHroNode attr) const {
  if (GetNodeType(attr) != kAttributeNode) return nullptr;
  return read_only_ ? structure().data() + attr : reinterpret_cast<const char*>(attr);
}
