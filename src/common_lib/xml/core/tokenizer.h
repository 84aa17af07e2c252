// Splits one XML document into its parts while it arrives in chunks of any size.
//
// A part may be cut by a chunk's end at any byte. Text and what is passed through uninterpreted
// (declarations, instructions, CDATA sections, comments) are handed on as slices of the chunk, in
// pieces where they are cut; tags and references are gathered first.
//
// The document type declaration is not read, and names are whatever stands between delimiters.
// White space outside the root element and behind everything that is passed through is dropped.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/core/open_elements.h"
#include "common_lib/xml/core/processor.h"
#include "common_lib/xml/core/reference.h"

namespace zhro {

// Receives the parts. A result other than 0 ends the document with that code.
class TokenSink {
 public:
  // The name is followed by a zero byte. An empty element gives both calls.
  virtual zHResult StartTag(std::string_view name, zHroAttrList& attributes) = 0;
  virtual zHResult EndTag(std::string_view name) = 0;
  virtual zHResult Text(std::string_view text) = 0;
  virtual zHResult ReferenceInText(const Reference& reference) = 0;
  // Everything behind the opening delimiter; the last piece ends with the closing one.
  virtual zHResult PassedThrough(zHroSkippedKind kind, std::string_view piece) = 0;

 protected:
  ~TokenSink() = default;
};

struct TokenizerOptions {
  bool skip_white_space = true;  // behind tags
  bool resolve_text = false;     // without it, references are text like any other
  bool resolve_attributes = false;
  // What comes behind an empty root element is refused as it is behind an end tag. Only the code of
  // a second root element depends on it.
  bool empty_tag_is_end_tag = false;
};

class Tokenizer : public CoreObject {
 public:
  // Both outlive this object. Options may change between chunks.
  Tokenizer(TokenSink& sink, const TokenizerOptions& options) : sink_(sink), options_(options) {}

  // 0 at the end of a complete document, kMoreInput before it. After any other code this object is
  // of no more use.
  zHResult Feed(std::string_view chunk, bool last);

  // During a call to the sink: how many bytes of the document, without a byte-order mark, lie
  // before the end of the part that is reported.
  int64_t position() const { return earlier_ + (at_ - begin_); }

 private:
  enum class State {
    kDocumentStart,
    kBetweenTokens,
    kMarkup,       // after "<"
    kDeclaration,  // after "<!"
    kElementName,
    kAfterTagPart,  // after the name or an attribute
    kBeforeAttribute,
    kAttributeName,
    kEquals,
    kQuote,
    kValue,
    kEmptyTagEnd,  // after "/"
    kEndTagName,
    kEndTagEnd,
    kReference,
    kPassThrough,
  };
  // The numbers of what is passed through are its zHroSkippedKind.
  enum class Token {
    kNone,
    kStartTag,
    kEndTag,
    kText,
    kDoctype = kDoctypePiece,
    kInstruction = kInstructionPiece,
    kCData = kCDataPiece,
    kComment = kCommentPiece,
    kReference = 15,
  };

  // Each step reads some of the chunk and moves the state on. The chunk is not used up when it is
  // called.
  zHResult Step();
  zHResult SkipByteOrderMark();
  zHResult NextToken();
  zHResult ReadText();
  zHResult ReadMarkup();
  zHResult ReadDeclaration();
  zHResult ReadElementName();
  zHResult ReadAfterTagPart();
  zHResult ReadBeforeAttribute();
  zHResult ReadAttributeName();
  zHResult ReadEquals();
  zHResult ReadQuote();
  zHResult ReadValue();
  zHResult ReadEmptyTagEnd();
  zHResult ReadEndTagName();
  zHResult ReadEndTagEnd();
  zHResult ReadReference();
  zHResult PassThrough();

  zHResult Begin(Token token, State state);
  bool IsAllowed(Token token) const;
  bool DropsWhiteSpace() const;
  bool SkipWhiteSpace();  // false when the chunk is used up
  zHResult FinishAttribute();
  zHResult FinishStartTag(bool empty);
  zHResult FinishElement();
  const char* EndOfPassedThrough();
  const char* EndOfDoctype();
  zHResult UnfinishedCode() const;

  TokenSink& sink_;
  const TokenizerOptions& options_;

  const char* begin_ = nullptr;  // the chunk
  const char* at_ = nullptr;
  const char* end_ = nullptr;
  bool last_ = false;
  int64_t earlier_ = 0;  // bytes in earlier chunks

  State state_ = State::kDocumentStart;
  Token token_ = Token::kNone;  // the one being read, else the one before
  bool root_seen_ = false;
  OpenElements open_;
  zHroAttrList attributes_;
  std::unique_ptr<zHroAttr> attribute_;  // the one being read
  char quote_ = 0;
  Buffer text_;             // a reference's name, or a value with its references replaced
  char keyword_[7];         // what follows "<!"
  size_t matched_ = 0;      // bytes of a delimiter, keyword or end tag's name read so far
  bool in_subset_ = false;  // between the brackets of a document type declaration
};

}  // namespace zhro
