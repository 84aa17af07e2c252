#include "common_lib/xml/dom/writable_node.h"

#include <cstddef>
#include <type_traits>
#include <utility>

static_assert(std::is_standard_layout_v<zHroNODE> && offsetof(zHroNODE, type_byte) == 0);

void zHroNODE::Insert(zHroNODE* reference, zHroNODE& node) {
  node.parent = this;
  node.next = std::exchange(reference ? reference->next : first_child, &node);
  if (!node.next) last_child = &node;
}

void zHroNODE::Remove(zHroNODE& child) {
  zHroNODE* before = nullptr;
  if (&child != first_child) {
    for (before = first_child; before->next != &child;) before = before->next;
  }
  (before ? before->next : first_child) = std::exchange(child.next, nullptr);
  if (last_child == &child) last_child = before;
  child.parent = nullptr;
}

void zhro::DeleteNodes(zHroNODE* first) {
  while (first) {
    // The children are put between their parent and its next sibling, and so are deleted next. This
    // takes no stack, however deep the tree is.
    if (first->first_child) {
      first->last_child->next = std::exchange(first->next, first->first_child);
    }
    delete std::exchange(first, first->next);
  }
}
