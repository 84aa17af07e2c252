// A simple tree with which the tests compare a document. Write turns either of them into text in
// the same way.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/dom/doc.h"
#include "common_lib/xml/dom/node_list.h"

using Random = std::mt19937;

inline size_t Below(Random& random, size_t limit) { return random() % limit; }

// Returns a text that is mostly short. Some are so long that their length takes more than one byte.
inline std::string RandomText(Random& random) {
  const size_t length = Below(random, 40) == 0 ? 200 + Below(random, 200) : 1 + Below(random, 4);
  std::string text;
  for (size_t i = 0; i < length; ++i) text += static_cast<char>('a' + Below(random, 26));
  return text;
}

struct ModelNode {
  bool is_element = true;
  std::string name;  // the name of an element, or the text of a text node
  std::vector<std::pair<std::string, std::string>> attributes = {};
  std::vector<std::unique_ptr<ModelNode>> children = {};
  ModelNode* parent = nullptr;
  zHroNode node = 0;  // the document's node for this one

  ModelNode& Insert(size_t position, std::unique_ptr<ModelNode> child) {
    child->parent = this;
    return **children.insert(children.begin() + static_cast<ptrdiff_t>(position), std::move(child));
  }

  void Fill(zHroAttrList& list) const {
    for (const auto& [name, value] : attributes) ASSERT_EQ(list.AddAttribute(name, value), 0);
  }
};

// Returns an element with up to `size` nodes below it. Each element has up to `most_attributes`
// attributes.
inline std::unique_ptr<ModelNode> RandomTree(Random& random, size_t size, size_t most_attributes) {
  auto tree =
      std::make_unique<ModelNode>(ModelNode{true, std::string(1 + Below(random, 300), 'e')});
  const size_t attributes = Below(random, 2) == 0 ? 0 : Below(random, most_attributes + 1);
  for (size_t i = 0; i < attributes; ++i) {
    tree->attributes.emplace_back("a" + std::to_string(i), RandomText(random));
  }
  while (size > 0) {
    const size_t part = 1 + Below(random, size);
    const bool is_text = part == 1 && Below(random, 2) == 0;
    tree->Insert(tree->children.size(),
                 is_text ? std::make_unique<ModelNode>(ModelNode{false, RandomText(random)})
                         : RandomTree(random, part - 1, most_attributes));
    size -= part;
  }
  return tree;
}

inline std::string Write(const ModelNode& tree) {
  if (!tree.is_element) return "'" + tree.name + "'";
  std::string text = "<" + tree.name;
  for (const auto& [name, value] : tree.attributes) text += " " + name + "=" + value;
  text += ">";
  for (const auto& child : tree.children) text += Write(*child);
  return text + "</>";
}

inline std::string Write(zHroDoc& document, zHroNode node) {
  if (const char* text = document.GetText(node)) return "'" + std::string(text) + "'";
  std::string text = "<" + std::string(document.GetNodeName(node));
  for (zHroNode a = document.GetFirstAttr(node); a != 0; a = document.GetNextAttr(a)) {
    text += " " + std::string(document.GetAttrName(a)) + "=" + document.GetAttrValue(a);
  }
  text += ">";
  zHroNode last = 0;
  for (zHroNode child = document.GetChild(node); child != 0; child = document.GetSibling(child)) {
    EXPECT_EQ(document.GetParent(child), node);
    text += Write(document, child);
    last = child;
  }
  EXPECT_EQ(document.GetLastChild(node), last);
  return text + "</>";
}
