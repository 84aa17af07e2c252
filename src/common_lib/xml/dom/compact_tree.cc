#include "common_lib/xml/dom/compact_tree.h"

#include <cstring>
#include <utility>

#include "common_lib/xml/dom/attribute_entry.h"
#include "common_lib/xml/dom/table_index.h"

namespace zhro {

namespace {

// Where an element stores the distance to its next sibling.
constexpr size_t kSiblingDistance = 3;
// The length of an element up to the end of that distance.
constexpr size_t kElementSize = 7;

// How many bytes Add needs at most, without attributes: an element, and before it the distance to
// it.
constexpr size_t kMostForNode = kElementSize + kLongestIndex;

uint32_t GetBig(const char* bytes, size_t size) {
  uint32_t value = 0;
  for (size_t i = 0; i < size; ++i) value = value << 8 | static_cast<uint8_t>(bytes[i]);
  return value;
}

}  // namespace

bool CompactTree::Initialize() {
  constexpr size_t kFirstCapacity = 5240;
  if (!bytes_.Reserve(kFirstCapacity)) return false;
  Put({"\x00\x10", kFirstNode});
  return true;
}

uint8_t CompactTree::type_byte(zHroNode node) const {
  return node < end() ? static_cast<uint8_t>(*at(node)) : 0;
}

uint32_t CompactTree::value(zHroNode node) const {
  return IsElement(NodeType(type_byte(node))) ? GetBig(at(node + 1), 2) : GetIndex(at(node + 1));
}

zHroNode CompactTree::Root() const {
  zHroNode node = kFirstNode;
  while (IsDeclaration(type_byte(node))) node = RecordEnd(node);
  return node;
}

zHroNode CompactTree::Child(zHroNode node) const {
  if (node == kDocument) return Root();
  const uint8_t type = type_byte(node);
  if (!IsElement(NodeType(type)) || !(type & kHasChildren)) return 0;
  return node + kElementSize + GetIndex(at(node + kElementSize));
}

zHroNode CompactTree::LastChild(zHroNode node) const {
  zHroNode last = Child(node);
  while (zHroNode next = Sibling(last)) last = next;
  return last;
}

zHroNode CompactTree::Sibling(zHroNode node) const {
  const uint8_t type = type_byte(node);
  if (!(type & kHasSibling) || NodeType(type) == kAttributeNode) return 0;
  if (!IsElement(NodeType(type))) return RecordEnd(node) + 1;
  return node + kSiblingDistance + GetBig(at(node + kSiblingDistance), 4);
}

zHroNode CompactTree::Parent(zHroNode node) {
  zHroNode parent = Root();
  while (zHroNode child = Child(parent)) {
    // Looks for the last child that doesn't begin after `node`. It is `node` itself, or contains
    // it.
    if (parent == found_.parent && node >= found_.child) child = found_.child;
    for (zHroNode next = Sibling(child); next != 0 && next <= node; next = Sibling(child)) {
      child = next;
    }
    if (child == node) {
      found_ = {parent, child};
      return parent;
    }
    parent = child;
  }
  return 0;
}

zHroNode CompactTree::FirstAttribute(zHroNode element) const {
  const uint8_t type = type_byte(element);
  if (!IsElement(NodeType(type)) || !(type & kHasAttributes)) return 0;
  zHroNode entry = element + kElementSize;
  if (type & kHasChildren) entry += GetIndexSize(at(entry));
  return IsAttribute(at(entry)) ? entry : 0;
}

zHroNode CompactTree::NextAttribute(zHroNode entry) const {
  const char* next = ReadAttribute(at(entry)).end;
  return IsAttribute(next) ? static_cast<zHroNode>(next - bytes_.data()) : 0;
}

zHroNode CompactTree::Next(zHroNode node) const {
  if (zHroNode child = Child(node)) return child;
  if (zHroNode sibling = Sibling(node)) return sibling;
  return RecordEnd(node);
}

zHroNode CompactTree::After(zHroNode node) const {
  for (;;) {
    if (zHroNode sibling = Sibling(node)) return sibling;
    const zHroNode last = LastChild(node);
    if (last == 0) return RecordEnd(node);
    node = last;
  }
}

zHroNode CompactTree::RecordEnd(zHroNode node) const {
  if (!IsElement(NodeType(type_byte(node)))) return node + 1 + GetIndexSize(at(node + 1));
  const char* end = at(node + kElementSize);
  for (zHroNode entry = FirstAttribute(node); entry != 0; entry = NextAttribute(entry)) {
    end = ReadAttribute(at(entry)).end;
  }
  return static_cast<zHroNode>(end - bytes_.data());
}

zHResult CompactTree::Add(zHroNode parent, uint8_t type_byte, uint32_t value, zHroNode& added,
                          Buffer attributes) {
  if (!Reserve(pending_attributes_.size() + kMostForNode)) return kNoMemory;
  while (!last_children_.empty() && last_children_.back().parent > parent) {
    last_children_.RemoveLast();
  }
  if (parent == kDocument) {
    Put(pending_attributes_.view());
    pending_attributes_.Clear();
  } else {
    if (last_children_.empty() || last_children_.back().parent != parent) {
      if (!CanGrow(parent)) return kReadOnly;
      if (!last_children_.Append({parent, LastChild(parent)})) return kNoMemory;
    }
    LinkNext(parent, last_children_.back().child);
    last_children_.back().child = end();
  }

  added = end();
  Put({reinterpret_cast<const char*>(&type_byte), 1});
  if (IsElement(NodeType(type_byte))) {
    const char rest[kElementSize - 1] = {static_cast<char>(value >> 8), static_cast<char>(value)};
    Put({rest, sizeof(rest)});
  } else {
    PutIndex(value);
  }
  if (attributes.size() > 0) SetFlag(added, kHasAttributes);
  pending_attributes_ = std::move(attributes);
  return 0;
}

// An element can't get its first child after its attributes have been stored, because the distance
// to that child has to come before them.
bool CompactTree::CanGrow(zHroNode parent) const {
  if (!IsElement(NodeType(type_byte(parent)))) return false;
  return Child(parent) ? After(parent) == end() : parent + kElementSize == end();
}

void CompactTree::LinkNext(zHroNode parent, zHroNode last_child) {
  if (last_child == 0) {
    SetFlag(parent, kHasChildren);
    // The first child comes after this distance and the attributes.
    const auto attributes = static_cast<uint32_t>(pending_attributes_.size());
    PutIndex(attributes + (IndexSize(attributes + 1) == 1 ? 1 : 3));
  }
  Put(pending_attributes_.view());
  pending_attributes_.Clear();
  if (last_child == 0) return;

  if (IsElement(NodeType(type_byte(last_child)))) {
    const zHroNode from = last_child + kSiblingDistance;
    const zHroNode distance = end() - from;
    for (size_t i = 0; i < 4; ++i) {
      bytes_.data()[from + i] = static_cast<char>(distance >> (24 - 8 * i));
    }
  } else {
    Put({"\x01", 1});
  }
  SetFlag(last_child, kHasSibling);
}

bool CompactTree::FlushAttributes() {
  if (pending_attributes_.size() == 0) return true;
  if (!Reserve(pending_attributes_.size())) return false;
  Put(pending_attributes_.view());
  pending_attributes_.Clear();
  return true;
}

void CompactTree::SetFlag(zHroNode node, uint8_t flag) {
  bytes_.data()[node] = static_cast<char>(type_byte(node) | flag);
}

void CompactTree::Put(std::string_view bytes) {
  if (!bytes.empty()) memcpy(bytes_.data() + end(), bytes.data(), bytes.size());
  bytes_.set_size(end() + bytes.size());
}

void CompactTree::PutIndex(uint32_t value) {
  const char* end = StoreIndex(value, bytes_.data() + this->end());
  bytes_.set_size(static_cast<size_t>(end - bytes_.data()));
}

}  // namespace zhro
