/*
 * Checks a node list, which keeps node numbers in order and may hold a node twice. The list only
 * refers to nodes of its document, so taking one out doesn't delete it.
 */
#include "common_lib/xml/dom/node_list.h"

#include <gtest/gtest.h>

#include "common_lib/xml/core/result.h"
#include "common_lib/xml/dom/doc.h"

namespace {

TEST(NodeList, KeepsNodesInOrder) {
  zHroDoc document;
  ASSERT_EQ(document.Initialize(true), 0);
  const zHroNode a = document.CreateElement("a", nullptr, {});
  const zHroNode b = document.CreateElement("b", nullptr, {});
  zHroNodeList list;
  list.Initialize(document);
  EXPECT_EQ(list.InsertLast(a), a);
  EXPECT_EQ(list.InsertFirst(b), b);
  EXPECT_EQ(list.InsertLast(b), b);
  ASSERT_EQ(list.GetLength(), 3u);
  EXPECT_EQ(list.Item(0), b);
  EXPECT_EQ(list.Item(1), a);
  EXPECT_EQ(list.Item(2), b);
  EXPECT_EQ(list.Item(3), 0u);

  EXPECT_EQ(list.FindItem("a"), a);
  EXPECT_EQ(list.FindItem("c"), 0u);
  // The list goes from b, a, b to a, b, and after the next removal only `a` is left.
  EXPECT_EQ(list.RemoveItem(b), b);  // the first of two
  EXPECT_EQ(list.Item(0), a);
  EXPECT_EQ(list.FindItem(b), b);
  EXPECT_EQ(list.RemoveItem(b), b);
  EXPECT_EQ(list.RemoveItem(b), 0u);
  EXPECT_EQ(list.FindItem(b), 0u);

  zHroNodeList copy;
  EXPECT_EQ(copy.Initialize(list), zhro::kNotSupported);
  EXPECT_EQ(copy.GetLength(), 0u);
  // This is refused, yet it empties the list, which still held `a`.
  EXPECT_EQ(list.Initialize(), zhro::kNotSupported);
  EXPECT_EQ(list.GetLength(), 0u);
  // Both elements were created without a parent, so they are deleted one by one.
  document.RecurseDelete(a);
  document.RecurseDelete(b);
}

}  // namespace
