// The functions of zHroDoc that change the writable form.
#include <limits>
#include <memory>
#include <new>
#include <utility>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/dom/attribute_entry.h"
#include "common_lib/xml/dom/doc.h"

using zhro::Handle;
using zhro::NodeAt;

namespace {

// How many bytes the entries of an element's attributes may have together.
constexpr size_t kMostAttributeBytes = 254;
// With so many bytes, the entry of one more attribute might not fit any more.
constexpr size_t kAttributesFull = 246;
constexpr size_t kLongestAttributeName = 128;

// Replaces the bytes from `from` to `to` with `bytes`. Returns false if there is no memory.
bool Splice(zhro::Buffer& entries, size_t from, size_t to, std::string_view bytes) {
  const std::string_view old = entries.view();
  zhro::Buffer changed;
  if (!changed.Reserve(old.size() + bytes.size() + 1) || !changed.Append(old.substr(0, from)) ||
      !changed.Append(bytes) || !changed.Append(old.substr(to))) {
    return false;
  }
  entries = std::move(changed);
  return true;
}

}  // namespace

bool zHroDoc::BeginEdit(bool arguments_given) {
  status_ = read_only_ ? zhro::kReadOnly : arguments_given ? 0 : zhro::kInvalidArgument;
  return status_ == 0;
}

zHroNode zHroDoc::CreateElement(std::string_view name, const zHroAttrList* attributes,
                                std::string_view text) {
  if (!BeginEdit(!name.empty())) return 0;
  zhro::Buffer name_copy;
  zhro::Buffer text_copy;
  if (!Hold(name, name_copy) || !Hold(text, text_copy)) return reportErrorNull(zhro::kNoMemory);

  std::unique_ptr<zHroNODE> element = NewNode(kWritableElement, ElementName(name));
  if (!element) return 0;
  if (attributes && !SetAttributes(*element, *attributes, kLongestAttributeName)) return 0;
  if (!text.empty()) {
    std::unique_ptr<zHroNODE> child = NewNode(kTextNode, StoreText(text));
    if (!child) return 0;
    element->Insert(nullptr, *child.release());
  }
  return Handle(element.release());
}

zHroNode zHroDoc::AddElementChild(zHroNode parent, std::string_view name,
                                  const zHroAttrList* attributes, std::string_view text) {
  if (!BeginEdit(parent != 0)) return 0;
  zHroNODE* into = NodeAt(parent);
  if (!into) return reportErrorNull(zhro::kWrongNode);
  const zHroNode element = CreateElement(name, attributes, text);
  if (element != 0) into->Insert(into->last_child, *NodeAt(element));
  return element;
}

zHroNode zHroDoc::CreateTextNode(std::string_view text) {
  return BeginEdit(!text.empty()) ? Handle(NewNode(kTextNode, StoreText(text)).release()) : 0;
}

zHResult zHroDoc::SetText(zHroNode node, std::string_view text) {
  if (!BeginEdit(node != 0 && !text.empty())) return status_;
  if (GetNodeType(node) != kTextNode) return reportError(zhro::kWrongNode);
  zhro::Buffer copy;
  if (!Hold(text, copy)) return reportError(zhro::kNoMemory);
  if (texts_.Replace(Value(node), text)) return 0;
  const int32_t entry = StoreText(text);
  if (entry < 0) return status_;
  NodeAt(node)->value = static_cast<uint32_t>(entry);
  return 0;
}

zHResult zHroDoc::SetAttrValue(zHroNode node, std::string_view name, std::string_view value) {
  if (!BeginEdit(node != 0 && !name.empty() && value.data())) return status_;
  if (!zhro::IsElement(GetNodeType(node))) return reportError(zhro::kWrongNode);
  zhro::Buffer& entries = NodeAt(node)->attributes;
  if (entries.size() >= kAttributesFull) return reportError(zhro::kTooLarge);
  zhro::Buffer name_copy;
  zhro::Buffer value_copy;
  if (!Hold(name, name_copy) || !Hold(value, value_copy)) return reportError(zhro::kNoMemory);

  // If the element has this attribute and the new value isn't longer than the old one, the value is
  // replaced in the table of texts, and nothing else changes. A longer value is added to the table,
  // and the attribute's entry is replaced. A new attribute gets an entry at the end.
  size_t begin = entries.size();
  size_t end = begin;
  int32_t name_index = 0;
  if (const zHroNode attr = FindAttribute(node, name)) {
    const zhro::AttributeEntry old = zhro::ReadAttribute(AttributeAt(attr));
    if (texts_.Replace(old.value, value)) return 0;
    begin = attr - GetFirstAttr(node);
    end = static_cast<size_t>(old.end - entries.data());
    name_index = static_cast<int32_t>(old.name);
  } else {
    name_index = AttributeName(name);
  }
  const int32_t stored = name_index < 0 ? -1 : StoreText(value);
  if (stored < 0) return status_;
  const zhro::AttributeBytes entry(static_cast<uint32_t>(name_index), static_cast<uint32_t>(stored),
                                   1);
  return Splice(entries, begin, end, entry.view()) ? 0 : reportError(zhro::kNoMemory);
}

zHResult zHroDoc::AddAttr(zHroNode node, std::string_view name, std::string_view value) {
  return SetAttrValue(node, name, value);
}

zHResult zHroDoc::RemoveAttribute(zHroNode node, std::string_view name) {
  if (!BeginEdit(node != 0)) return status_;
  const zHroNode attr = FindAttribute(node, name);
  if (attr == 0) return 0;
  zhro::Buffer& entries = NodeAt(node)->attributes;
  const char* end = zhro::ReadAttribute(AttributeAt(attr)).end;
  const bool changed =
      Splice(entries, attr - GetFirstAttr(node), static_cast<size_t>(end - entries.data()), {});
  return changed ? 0 : reportError(zhro::kNoMemory);
}

zHResult zHroDoc::RemoveAttribute(zHroNode node) {
  if (!BeginEdit(node != 0)) return status_;
  if (zHroNODE* element = NodeAt(node)) element->attributes = {};
  return 0;
}

zHResult zHroDoc::SetAttributeList(zHroNode node, const zHroAttrList* attributes) {
  if (!BeginEdit(node != 0 && attributes)) return status_;
  if (!zhro::IsElement(GetNodeType(node))) return reportError(zhro::kWrongNode);
  const bool changed =
      SetAttributes(*NodeAt(node), *attributes, std::numeric_limits<size_t>::max());
  return changed ? 0 : status_;
}

zHroNode zHroDoc::InsertNode(zHroNode parent, zHroNode reference, zHroNode node) {
  if (!BeginEdit(parent != 0 && node != 0)) return 0;
  zHroNODE* into = NodeAt(parent);
  zHroNODE* inserted = NodeAt(node);
  if (!into || !inserted) return reportErrorNull(zhro::kWrongNode);
  // A node that is in a tree can't be inserted a second time, and no node can be put below itself.
  if (inserted->parent) return reportErrorNull(zhro::kInvalidArgument);
  for (const zHroNODE* above = into; above; above = above->parent) {
    if (above == inserted) return reportErrorNull(zhro::kInvalidArgument);
  }
  zHroNODE* after = into->first_child ? NodeAt(reference) : nullptr;
  if (after && after->parent != into) return reportErrorNull(zhro::kNodeNotFound);
  into->Insert(after, *inserted);
  return node;
}

zHroNode zHroDoc::RemoveChild(zHroNode child, zHroNode parent) {
  if (!BeginEdit(child != 0 && parent != 0)) return 0;
  if (!HasChildNodes(parent)) return 0;
  zHroNODE* removed = NodeAt(child);
  if (!removed || removed->parent != NodeAt(parent)) return reportErrorNull(zhro::kNodeNotFound);
  removed->parent->Remove(*removed);
  return child;
}

void zHroDoc::RecurseDelete(zHroNode node) {
  zHroNODE* top = read_only_ ? nullptr : NodeAt(node);
  if (!top) return;
  if (top == root_holder_.get()) {
    zhro::DeleteNodes(std::exchange(top->first_child, nullptr));
    top->last_child = nullptr;
    return;
  }
  if (top->parent) top->parent->Remove(*top);
  zhro::DeleteNodes(top);
}

std::unique_ptr<zHroNODE> zHroDoc::NewNode(uint8_t type_byte, int32_t value) {
  if (value < 0) return nullptr;
  std::unique_ptr<zHroNODE> node(new (std::nothrow)
                                     zHroNODE(type_byte, static_cast<uint32_t>(value)));
  if (!node) reportError(zhro::kNoMemory);
  return node;
}

bool zHroDoc::SetAttributes(zHroNODE& element, const zHroAttrList& attributes,
                            size_t longest_name) {
  zhro::Buffer entries;
  if (!StoreAttributes(attributes, longest_name, entries)) return false;
  if (entries.size() > kMostAttributeBytes) {
    reportError(zhro::kTooLarge);
    return false;
  }
  if (entries.size() > 0 && !entries.Reserve(entries.size() + 1)) {
    reportError(zhro::kNoMemory);
    return false;
  }
  element.attributes = std::move(entries);
  return true;
}
