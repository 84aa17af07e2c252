/*
 * Feeds XML text to the scanner in pieces of several sizes and compares the document tree, or the
 * error code, that comes out. ParseInChunks drives the scanner and TakeDocument hands over the
 * result, which Describe flattens into one line of text. The outcome must not depend on where the
 * input is cut. Further tests cover the scanner's limits, its reuse after errors and running out
 * of memory.
 */
#include "common_lib/xml/loader/document_scanner.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>

#include "common_lib/xml/xml_fixture.h"

namespace {

using base::ErrorCode;

// Size 1 cuts inside each tag and entity, while 1000000 is longer than the texts and passes them
// whole.
constexpr size_t kChunkSizes[] = {1, 2, 3, 1000000};

// The loop body runs at least once, so an empty text still reaches the scanner as a last, empty
// piece. Each piece is a string that dies before the next call, so the scanner has to copy what it
// still needs. Any result but kMoreInput stops the loop.
zHResult ParseInChunks(zHroXMLToD& scanner, std::string_view text, size_t size) {
  zHResult result = 0;
  do {
    const std::string chunk(text.substr(0, size));
    text.remove_prefix(chunk.size());
    result = scanner.Parse(chunk, text.empty());
  } while (result == zhro::kMoreInput && !text.empty());
  return result;
}

// Writes a node and its later siblings as text: an element as name(attribute=value)[children], any
// other node as type:text.
std::string Describe(const zHroDoc& document, zHroNode node) {
  std::string out;
  for (; node != 0; node = document.GetSibling(node)) {
    if (!out.empty()) out += " ";
    const int32_t type = document.GetNodeType(node);
    if (type == kCompactElement) {
      out += document.GetNodeName(node);
      for (zHroNode attr = document.GetFirstAttr(node); attr; attr = document.GetNextAttr(attr)) {
        out +=
            std::string("(") + document.GetAttrName(attr) + "=" + document.GetAttrValue(attr) + ")";
      }
      // The loop walks the siblings and recursion handles just the children, so the depth of the
      // calls follows the nesting of the elements.
      out += "[" + Describe(document, document.GetChild(node)) + "]";
    } else if (type == kTextNode) {
      out += std::string("8:") + document.GetText(node);
    } else if (type == kEntityNode) {
      out += "2/" + std::to_string(document.GetEntityType(node)) + ":" + document.GetEntity(node);
    } else {
      out += std::to_string(type) + ":" + document.GetSkippedText(node);
    }
  }
  return out;
}

TEST(DocumentScannerTest, BuildsTheSameDocumentHoweverItIsCut) {
  // With resolve, a replaced entity ends its text node: x&lt;y gives the two nodes "x<" and "y".
  // The unknown &foo; stays as an entity node, and &; and comments leave no node. In the CDATA row
  // the last section holds six brackets before ">". The final two close it and four remain as
  // text.
  const struct {
    std::string text;
    bool resolve;
    std::string root;
  } kCases[] = {
      {"<a x='1' y='2'><b/>t</a>", false, "a(x=1)(y=2)[b[] 8:t]"},
      {"<a>x&lt;y</a>", false, "a[8:x&lt;y]"},
      {"<a>x&lt;y</a>", true, "a[8:x< 8:y]"},
      {"<a>&#65;&foo;&;</a>", true, "a[2/6:A 2/5:foo]"},
      {"<a><!--c--></a>", false, "a[]"},
      {"<a><![CDATA[]]><![CDATA[p]]]><![CDATA[]]]]]]><b/></a>", false, "a[7: 7:p] 7:]]]] b[]]"},
      {"<a><?p q?>t<b>u</b></a><!--c-->", false, "a[23:p q?> 8:t b[8:u]]"},
  };
  for (const auto& [text, resolve, root] : kCases) {
    for (size_t size : kChunkSizes) {
      SCOPED_TRACE(text + " by " + std::to_string(size));
      zHroXMLToD scanner;
      scanner.SetResolveEntity(resolve);
      ASSERT_EQ(ParseInChunks(scanner, text, size), 0);
      const std::unique_ptr<zHroDoc> document = scanner.TakeDocument();
      EXPECT_EQ(Describe(*document, document->GetRoot()), root);
    }
  }
}

TEST(DocumentScannerTest, KeepsDeclarationsBeforeTheRoot) {
  for (size_t size : kChunkSizes) {
    zHroXMLToD scanner;
    ASSERT_EQ(ParseInChunks(scanner, "<!DOCTYPE d><?pi x?><d/>", size), 0);
    const std::unique_ptr<zHroDoc> document = scanner.TakeDocument();
    const zHroNode doctype = document->GetXMLMeta();
    EXPECT_EQ(document->GetNodeType(doctype), kDoctypeNode);
    // The stored text starts right behind the keyword, so it keeps the space and the closing
    // bracket.
    EXPECT_STREQ(document->GetSkippedText(doctype), " d>");
    const zHroNode instruction = zHroMetaNode(*document, doctype).GetNextNode();
    EXPECT_EQ(document->GetNodeType(instruction), kInstructionNode);
    EXPECT_STREQ(document->GetSkippedText(instruction), "pi x?>");
    EXPECT_EQ(Describe(*document, document->GetRoot()), "d[]");
  }
}

TEST(DocumentScannerTest, LeavesTheCodeInTheDocument) {
  // A comment between two roots changes the code: "<a/><b/>" gives 0x80850011, but with the
  // comment it is 0x80850026.
  const struct {
    std::string text;
    uint32_t code;
  } kCases[] = {
      {"", 0x80850027},
      {"<a>", 0x8085000A},
      {"<a></b>", 0x8085000D},
      {"<a/>x", 0x80850011},
      {"<a/><b/>", 0x80850011},
      {"<a/><!--c--><b/>", 0x80850026},
      {"<a>&#1;</a>", 0x8085000B},
      {"<a><![CDATA[x]]", 0x80850017},
  };
  // One scanner serves all the rows, so each row also shows that the failure before it left no
  // state behind.
  zHroXMLToD scanner;
  scanner.SetResolveEntity(true);
  for (const auto& [text, code] : kCases) {
    for (size_t size : kChunkSizes) {
      SCOPED_TRACE(text + " by " + std::to_string(size));
      EXPECT_EQ(ParseInChunks(scanner, text, size), ErrorCode(code));
      // A failed parse still yields a document, which carries the same code as the return value.
      EXPECT_EQ(scanner.TakeDocument()->status(), ErrorCode(code));
    }
  }
  EXPECT_EQ(scanner.Parse("<a/>", true), 0);
}

TEST(DocumentScannerTest, RefusesWhatTheStoreCannotHold) {
  // 129 attributes on one element are refused with the code that also stands for a failed
  // allocation, whereas a single text of 100000 characters is accepted by the same scanner
  // afterwards.
  std::string attributes;
  for (int i = 0; i < 129; ++i) attributes += " a" + std::to_string(i) + "='1'";
  zHroXMLToD scanner;
  EXPECT_EQ(scanner.Parse("<a" + attributes + "/>", true), ErrorCode(0x80850000));
  EXPECT_EQ(scanner.Parse("<a>" + std::string(100000, 'x') + "</a>", true), 0);
}

TEST(DocumentScannerTest, SurvivesEveryFailingAllocation) {
  WithEveryFailingAllocation([](WatchedAllocator& allocator) {
    const kro::Xml::InitParameter parameter = allocator.parameter();
    kro::Xml::Initializer initializer;
    // A library that cannot start counts as a failed run, so the helper tries again with one more
    // allocation allowed.
    if (initializer.initialize(&parameter) != 0) return false;
    zHroXMLToD scanner;
    scanner.SetResolveEntity(true);
    // Pieces of 10 characters cut through the markup, so the scanner must also carry unfinished
    // input over while memory runs out.
    const zHResult result =
        ParseInChunks(scanner, "<?p?><a b='c'>t&lt;&foo;<![CDATA[x]]><d/></a>", 10);
    EXPECT_TRUE(result == 0 || result == ErrorCode(0x80850000)) << result;
    return result == 0;
  });
}

}  // namespace
