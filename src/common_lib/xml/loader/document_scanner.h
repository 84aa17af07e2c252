// Builds a document (dom/doc.h, the compact form) from an XML text, which may come in chunks. To
// read a text that is in memory already or in a file, use document_loader.h.
//
// The document doesn't contain the comments of the text. Instructions, declarations and CDATA
// sections are kept as they are written, without the characters that begin them. The characters
// that end them are kept too, except for "]]>". The document therefore stores "<?pi x?>" as "pi
// x?>".
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/core/tokenizer.h"
#include "common_lib/xml/dom/array.h"
#include "common_lib/xml/dom/doc.h"

class zHroXMLToD : public zhro::CoreObject, private zhro::TokenSink {
 public:
  zHroXMLToD() = default;
  zHroXMLToD(const zHroXMLToD&) = delete;
  zHroXMLToD& operator=(const zHroXMLToD&) = delete;

  // Sets TokenizerOptions::skip_white_space.
  void SkipIgnorableWhiteSpace(bool flag) { options_.skip_white_space = flag; }
  // Sets TokenizerOptions::resolve_text.
  void SetResolveEntity(bool flag) { options_.resolve_text = flag; }
  // Sets TokenizerOptions::resolve_attributes.
  void SetResolveAttributeEntity(bool flag) { options_.resolve_attributes = flag; }

  // Reads the next chunk. `last` says that no more chunks follow. Returns 0 if the document is
  // complete and kMoreInput if it isn't. Any other code is a failure, and the document's status()
  // has it too. After a complete document and after a failure, the next call begins a new document.
  zHResult Parse(std::string_view chunk, bool last);

  // Returns the document that Parse has built, even if its text had an error. Returns null if there
  // was no memory for it.
  std::unique_ptr<zHroDoc> TakeDocument();

 private:
  // Begins a new document.
  zHResult Begin();

  zHResult StartTag(std::string_view name, zHroAttrList& attributes) override;
  zHResult EndTag(std::string_view name) override;
  zHResult Text(std::string_view text) override;
  zHResult ReferenceInText(const zhro::Reference& reference) override;
  zHResult PassedThrough(zHroSkippedKind kind, std::string_view piece) override;

  zhro::TokenizerOptions options_ = {.empty_tag_is_end_tag = true};
  std::unique_ptr<zhro::Tokenizer> tokenizer_;  // null between documents
  std::unique_ptr<zHroDoc> document_;
  // The node that stands for the document itself, and the elements that have no end tag yet.
  zhro::Array<zHroNode> parents_;
  // The text that the next piece of text belongs to, or kNoEntry if that piece begins a new text.
  int32_t text_ = zHroDoc::kNoEntry;
  // What has been read so far of an instruction, a declaration or a CDATA section.
  zhro::Buffer pieces_;
};
