#include "common_lib/xml/loader/document_scanner.h"

#include <new>
#include <utility>

namespace {

// Returns 0 if something was added to the document. Otherwise returns kNoMemory, whatever the
// reason.
zHResult Added(bool added) { return added ? 0 : zhro::kNoMemory; }

}  // namespace

zHResult zHroXMLToD::Parse(std::string_view chunk, bool last) {
  zHResult result = tokenizer_ ? 0 : Begin();
  if (result == 0) result = tokenizer_->Feed(chunk, last);
  if (result == zhro::kMoreInput) return result;
  tokenizer_.reset();
  if (result != 0 && document_) document_->reportError(result);
  return result;
}

zHResult zHroXMLToD::Begin() {
  parents_ = {};
  text_ = zHroDoc::kNoEntry;
  pieces_ = {};
  document_.reset(new (std::nothrow) zHroDoc);
  if (!document_ || document_->init() != 0 || !parents_.Append(document_->GetDocRoot())) {
    document_.reset();
    return zhro::kNoMemory;
  }
  tokenizer_.reset(new (std::nothrow) zhro::Tokenizer(*this, options_));
  return Added(tokenizer_ != nullptr);
}

std::unique_ptr<zHroDoc> zHroXMLToD::TakeDocument() {
  tokenizer_.reset();
  return std::move(document_);
}

zHResult zHroXMLToD::StartTag(std::string_view name, zHroAttrList& attributes) {
  text_ = zHroDoc::kNoEntry;
  const zHroNode element = document_->addElement(parents_.back(), name, attributes);
  return Added(element != 0 && parents_.Append(element));
}

zHResult zHroXMLToD::EndTag(std::string_view) {
  text_ = zHroDoc::kNoEntry;
  parents_.RemoveLast();
  return Added(document_->updateAttribute() == 0 && document_->status() == 0);
}

zHResult zHroXMLToD::Text(std::string_view text) {
  if (text_ != zHroDoc::kNoEntry) return Added(document_->appendText(text_, text) == 0);
  text_ = document_->addTextNode(parents_.back(), text);
  return Added(text_ != zHroDoc::kNoEntry);
}

zHResult zHroXMLToD::ReferenceInText(const zhro::Reference& reference) {
  zHResult result = 0;
  if (reference.kind() == zhro::kMalformedNumber) {
    result = zhro::kBadCharacterReference;
  } else if (reference.kind() <= zhro::kLastBuiltIn) {
    result = Text(reference.text());
  } else if (!reference.text().empty()) {
    result = Added(document_->addSkippedNode(parents_.back(), reference.text(), kEntityNode,
                                             reference.kind()) != zHroDoc::kNoEntry);
  }
  text_ = zHroDoc::kNoEntry;
  return result;
}

zHResult zHroXMLToD::PassedThrough(zHroSkippedKind kind, std::string_view piece) {
  text_ = zHroDoc::kNoEntry;
  if (kind == kCommentPiece || kind == kComment) return 0;
  if (!pieces_.Append(piece)) return zhro::kNoMemory;

  int32_t type;
  std::string_view text = pieces_.view();
  switch (kind) {
    case kDoctype:
      type = kDoctypeNode;
      break;
    case kInstruction:
      type = kInstructionNode;
      break;
    case kCData:
      type = kCDataNode;
      text.remove_suffix(std::string_view("]]>").size());
      break;
    default:
      return 0;  // more pieces follow
  }
  const bool in_element = parents_.size() > 1;
  const int32_t entry = in_element ? document_->addSkippedNode(parents_.back(), text, type, 0)
                                   : document_->addSkippedNode(text, type);
  pieces_.Clear();
  return Added(entry != zHroDoc::kNoEntry);
}
