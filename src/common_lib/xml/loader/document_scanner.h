// Builds a compact document from XML text, which may arrive in chunks.
//
// Comments are dropped. Of everything else that is not markup the document holds the text as it is
// written, behind the opening delimiter: "pi x?>" of an instruction, " a>" of a document type
// declaration; only a CDATA section's text comes without its end.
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

  void SkipIgnorableWhiteSpace(bool flag) { options_.skip_white_space = flag; }
  void SetResolveEntity(bool flag) { options_.resolve_text = flag; }
  void SetResolveAttributeEntity(bool flag) { options_.resolve_attributes = flag; }

  // 0 when the document is complete, kMoreInput before that. Any other code also stands in the
  // document's status. The next call after either end begins a new document.
  zHResult Parse(std::string_view chunk, bool last);

  // The document of the last Parse; null when there was no memory for one.
  std::unique_ptr<zHroDoc> TakeDocument();

 private:
  zHResult Begin();

  zHResult StartTag(std::string_view name, zHroAttrList& attributes) override;
  zHResult EndTag(std::string_view name) override;
  zHResult Text(std::string_view text) override;
  zHResult ReferenceInText(const zhro::Reference& reference) override;
  zHResult PassedThrough(zHroSkippedKind kind, std::string_view piece) override;

  zhro::TokenizerOptions options_ = {.empty_tag_is_end_tag = true};
  std::unique_ptr<zhro::Tokenizer> tokenizer_;  // null between documents
  std::unique_ptr<zHroDoc> document_;
  zhro::Array<zHroNode> parents_;     // the document node and the open elements
  int32_t text_ = zHroDoc::kNoEntry;  // the text that goes on with the next one
  zhro::Buffer pieces_;               // of a construct that is not complete
};
