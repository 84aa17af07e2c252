/*
 * Reads documents from memory and from files, writes them again and compares the texts. Small
 * inputs must come back byte for byte or in a known shorter form. The large one is compared in
 * canonical form, since its layout may change. The file tests also check what happens to the
 * caller's document when loading fails.
 */
#include "common_lib/xml/document_loader.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "common_lib/xml/loader/document_scanner.h"
#include "common_lib/xml/serializer.h"
#include "support/device.h"
#include "support/files.h"
#include "xmllint.h"

namespace {

std::string Written(const zHroDoc& document) {
  zhro::Buffer text;
  EXPECT_EQ(zHUtils::zHToXML(document, false, text), 0);
  return std::string(text.view());
}

std::string Rewritten(std::string_view text) {
  std::unique_ptr<zHroDoc> document;
  EXPECT_EQ(zHUtils::GetDocumentFromBuffer(text, document), 0) << text.substr(0, 100);
  // After a failed load there is no document to write. The empty string then fails the caller's
  // comparison instead of crashing the test.
  return document ? Written(*document) : std::string();
}

TEST(DocumentLoaderTest, WritesWhatItHasRead) {
  for (const std::string_view text : {
           "<a/>",
           "<a b=\"1\" c=\"&quot;\">x &lt; y<d>&foo;</d><d/></a>",
           "<a><![CDATA[x<y]]><?p x?><b/><![CDATA[]]></a>",
       }) {
    EXPECT_EQ(Rewritten(text), text);
  }
  // The declaration, the document type, the comment and the white space are dropped, quotes become
  // double, and an empty pair of tags becomes one.
  EXPECT_EQ(Rewritten("<?xml version='1.0'?><!DOCTYPE a><a x = '1' > <!-- c --> <b ></b > </a >"),
            "<a x=\"1\"><b/></a>");
}

TEST(DocumentLoaderTest, WritesResolvedReferences) {
  zHroXMLToD scanner;
  scanner.SetResolveEntity(true);
  ASSERT_EQ(scanner.Parse("<a>x&gt;&#66;&foo;<b/>&bar;</a>", true), 0);
  // Known references become characters, and ">" is written as it is. Unknown ones such as &foo;
  // stay references.
  EXPECT_EQ(Written(*scanner.TakeDocument()), "<a>x>B&foo;<b/>&bar;</a>");
}

TEST(DocumentLoaderTest, DepthTakesNoStack) {
  std::string text;
  for (int i = 0; i < 100000; ++i) text += "<a>";
  // The text keeps the innermost element from being written as <a/>.
  text += "x";
  for (int i = 0; i < 100000; ++i) text += "</a>";
  EXPECT_EQ(Rewritten(text), text);
}

// Reads and writes a large document that somebody else has made. The text before its root element
// isn't written, so the test adds it again.
TEST(DocumentLoaderTest, KeepsTheMeaningOfARealDocument) {
  const std::filesystem::path path = "/usr/share/xml/iso-codes/iso_639-3.xml";
  const std::string text = ReadFile(path);
  const std::string prologue = text.substr(0, text.find("<iso_639_3_entries>"));
  const std::string canonical = CanonicalFile(path);
  // If the file couldn't be read, two empty texts might compare equal below.
  EXPECT_GT(canonical.size(), 500000u);
  // EXPECT_TRUE keeps a failure from printing both large texts.
  EXPECT_TRUE(Canonical(prologue + Rewritten(text)) == canonical);
}

TEST_F(DeviceTest, LoadsDocumentFiles) {
  std::ofstream(device_.user_partition() / "a.xml") << "<a>1</a>";
  std::ofstream(device_.user_partition() / "cut.xml") << "<a>1</";
  std::unique_ptr<zHroDoc> document;
  ASSERT_EQ(zHUtils::GetDocument("/user/a.xml", document), 0);
  EXPECT_EQ(Written(*document), "<a>1</a>");
  EXPECT_TRUE(document->is_read_only());

  EXPECT_EQ(zHUtils::GetDocument(nullptr, document), zhro::kInvalidArgument);
  // A null path leaves the caller's document alone, but a file that fails to parse resets it.
  EXPECT_NE(document, nullptr);
  EXPECT_EQ(zHUtils::GetDocument("/user/cut.xml", document), zhro::kUnexpectedEnd);
  EXPECT_EQ(document, nullptr);
  EXPECT_EQ(zHUtils::GetDocument("/user/none.xml", document), zhro::kNoMemory);
  EXPECT_EQ(zHUtils::GetDocument("/user", document), zhro::kNoMemory);
}

}  // namespace
