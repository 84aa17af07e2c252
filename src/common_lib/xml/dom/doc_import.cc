// The functions of zHroDoc that copy nodes from one document to another: those that import nodes,
// and SetWritable, which copies a compact document into a writable one. Nothing in this process
// calls them: it never changes a document that it has loaded.
#include <utility>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/dom/doc.h"

using zhro::Handle;
using zhro::NodeAt;

zHroNode zHroDoc::CopyNode(zHroNode parent, const zHroDoc& source, zHroNode node) {
  const int32_t type = source.GetNodeType(node);
  if (zhro::IsElement(type)) {
    zHroAttrList attributes;
    for (zHroNode attr = source.GetFirstAttr(node); attr != 0; attr = source.GetNextAttr(attr)) {
      const zHResult result =
          attributes.AddAttribute(source.GetAttrName(attr), source.GetAttrValue(attr));
      if (result != 0) return reportErrorNull(result);
    }
    const char* name = source.GetNodeName(node);
    if (read_only_) return addElement(parent, name, attributes);
    // The names of the attributes must not be cut here: two of them might become equal.
    std::unique_ptr<zHroNODE> element = NewNode(kWritableElement, ElementName(name));
    if (!element || !SetAttributes(*element, attributes, std::string_view::npos)) return 0;
    NodeAt(parent)->Insert(NodeAt(parent)->last_child, *element);
    return Handle(element.release());
  }

  const char* text = type == kEntityNode ? source.GetEntity(node) : source.GetNodeName(node);
  const int32_t built_in = source.GetEntityType(node);
  if (!text && built_in < 0) return reportErrorNull(zhro::kWrongNode);
  const int32_t value = text ? StoreText(text) : built_in;
  if (value < 0) return 0;
  const uint8_t type_byte = source.TypeByte(node) & ~zhro::kHasSibling;
  if (read_only_) return AddNode(parent, type_byte, static_cast<uint32_t>(value));
  zHroNODE* copy = NewNode(type_byte, value).release();
  if (copy) NodeAt(parent)->Insert(NodeAt(parent)->last_child, *copy);
  return Handle(copy);
}

zHroNode zHroDoc::CopyTree(zHroNode parent, const zHroDoc& source, zHroNode top) {
  // The nodes around the current one, up to `top`. When all children of a node have been copied,
  // these say where to continue in the source and in this document.
  struct Level {
    zHroNode source;
    zHroNode parent;
  };
  zhro::Array<Level> levels;
  zHroNode copied_top = 0;
  for (zHroNode node = top;;) {
    const zHroNode copy = CopyNode(parent, source, node);
    if (copy == 0) return 0;
    if (node == top) copied_top = copy;
    if (const zHroNode child = source.GetChild(node)) {
      if (!levels.Append({node, parent})) return reportErrorNull(zhro::kNoMemory);
      parent = copy;
      node = child;
      continue;
    }
    while (node != top && source.GetSibling(node) == 0) {
      node = levels.back().source;
      parent = levels.back().parent;
      levels.RemoveLast();
    }
    if (node == top) return copied_top;
    node = source.GetSibling(node);
  }
}

void zHroDoc::TakeContent(zHroDoc& other) {
  std::swap(read_only_, other.read_only_);
  std::swap(element_names_, other.element_names_);
  std::swap(attribute_names_, other.attribute_names_);
  std::swap(texts_, other.texts_);
  std::swap(compact_, other.compact_);
  std::swap(root_holder_, other.root_holder_);
}

zHroNode zHroDoc::SetWritable() {
  status_ = 0;
  if (!read_only_) return 0;
  zHroDoc writable;
  if (writable.Initialize(true) != 0) return reportErrorNull(writable.status());
  const bool has_root = zhro::IsElement(GetNodeType(GetRoot()));
  if (has_root && writable.CopyTree(writable.GetDocRoot(), *this, GetRoot()) == 0) {
    return reportErrorNull(writable.status());
  }
  TakeContent(writable);
  return GetDocRoot();
}

zHroNODE* zHroDoc::CopyApart(const zHroDoc& source, zHroNode top) {
  zHroNODE apart(kDocumentNode, 0);
  zHroNODE* copy = NodeAt(CopyTree(Handle(&apart), source, top));
  if (copy) {
    apart.Remove(*copy);
  } else {
    zhro::DeleteNodes(apart.first_child);
  }
  return copy;
}

zHroNode zHroDoc::ImportNode(zHroNode parent, zHroNode reference, zHroDoc& source,
                             zHroNode source_node) {
  if (!BeginEdit(parent != 0 && source_node != 0)) return 0;
  zHroNODE* copy = CopyApart(source, source_node);
  const bool inserted = copy && InsertNode(parent, reference, Handle(copy)) != 0;
  if (!inserted) zhro::DeleteNodes(copy);
  status_ = 0;
  return inserted ? parent : 0;
}

zHResult zHroDoc::ImportParent(zHroDoc& source, zHroNode node) {
  status_ = 0;
  const zHroNode root = GetRoot();
  if (node == 0 || source.GetRoot() == 0 || !zhro::IsElement(GetNodeType(root))) {
    return reportError(zhro::kInvalidArgument);
  }
  if (source.is_read_only()) return reportError(zhro::kReadOnly);
  if (read_only_) return ImportCompactParent(source);

  zHroNODE* copy = CopyApart(source, source.GetRoot());
  if (!copy) return reportError(zhro::kNoMemory);
  zHroNODE* target = copy;
  for (int level = 0; level < 2 && target->last_child; ++level) target = target->last_child;
  root_holder_->Remove(*NodeAt(root));
  root_holder_->Insert(nullptr, *copy);
  target->Insert(nullptr, *NodeAt(root));
  return 0;
}

// A compact document can grow only at its end. This therefore copies the source first, and the old
// document after it.
zHResult zHroDoc::ImportCompactParent(const zHroDoc& source) {
  zHroDoc combined;
  if (combined.init() != 0) return reportError(combined.status());
  zHroNode target = combined.CopyTree(combined.GetDocRoot(), source, source.GetRoot());
  while (const zHroNode last = combined.GetLastChild(target)) target = last;
  if (!zhro::IsElement(combined.GetNodeType(target))) target = combined.GetParent(target);
  if (target == 0 || combined.CopyTree(target, *this, GetRoot()) == 0 ||
      combined.updateAttribute() != 0) {
    return reportError(zhro::kNoMemory);
  }
  TakeContent(combined);
  return 0;
}
