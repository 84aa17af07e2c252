// Splits an XML document into its parts: tags, texts, references, comments and so on. The event
// parser and the loader of documents are built on it.
//
// The document comes in chunks of any size, which may end in the middle of a part. Tags and
// references are always reported whole. Texts, comments, CDATA sections, instructions and
// declarations are reported in pieces if a chunk ends in them, so they never have to be copied.
//
// The document type declaration is reported but not interpreted. Names may contain any characters
// that don't end them. White space is dropped outside the root element, and after comments, CDATA
// sections, instructions and declarations.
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

// Receives the parts of the document. If one of its functions doesn't return 0, the tokenizer stops
// and returns that code.
class TokenSink {
 public:
  // A zero byte follows the name.
  virtual zHResult StartTag(std::string_view name, zHroAttrList& attributes) = 0;
  // A zero byte follows the name. For an empty element ("<a/>") this is called directly after
  // StartTag.
  virtual zHResult EndTag(std::string_view name) = 0;
  virtual zHResult Text(std::string_view text) = 0;
  // Called only if TokenizerOptions::resolve_text is set. Otherwise references are part of the
  // text.
  virtual zHResult ReferenceInText(const Reference& reference) = 0;
  // Called with a comment, a CDATA section, an instruction or the document type declaration,
  // without the characters that begin it ("<!--") but with those that end it ("-->").
  virtual zHResult PassedThrough(zHroSkippedKind kind, std::string_view piece) = 0;

 protected:
  ~TokenSink() = default;
};

struct TokenizerOptions {
  // Drops white space directly after a tag.
  bool skip_white_space = true;
  // Reports references in texts with ReferenceInText. Otherwise they are part of the text.
  bool resolve_text = false;
  // Replaces references in the values of attributes with the characters that they stand for.
  bool resolve_attributes = false;
  // Changes only the result code for a second root element after an empty one ("<a/><b/>"). It is
  // kMarkupNotAllowed if this is set, otherwise kSecondRoot.
  bool empty_tag_is_end_tag = false;
};

class Tokenizer : public CoreObject {
 public:
  // `sink` and `options` must outlive this object. The options may be changed between two chunks.
  Tokenizer(TokenSink& sink, const TokenizerOptions& options) : sink_(sink), options_(options) {}

  // Reads the next chunk. `last` is true for the final chunk. Returns 0 if the document is complete
  // and kMoreInput if more chunks follow. After any other code this object can't be used any more.
  zHResult Feed(std::string_view chunk, bool last);

  // Returns the offset in the document at which the current part ends. A byte-order mark at the
  // beginning isn't counted. Only the sink may call this, while it receives that part.
  int64_t position() const { return earlier_ + (at_ - begin_); }

 private:
  // What the tokenizer reads next.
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
  // The parts of a document. Those that are only passed through have the number of their
  // zHroSkippedKind.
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

  // Reads the next part of the chunk, by calling the function below that belongs to `state_`. There
  // must be at least one byte left to read.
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

  // Begins a new part of the document, and goes to `state`. Returns kMarkupNotAllowed if the part
  // isn't allowed here.
  zHResult Begin(Token token, State state);
  // Returns whether a part of this kind is allowed here.
  bool IsAllowed(Token token) const;
  // Returns whether white space at this point is dropped.
  bool DropsWhiteSpace() const;
  // Skips white space. Returns false if that was the rest of the chunk.
  bool SkipWhiteSpace();
  // Adds `attribute_`, whose value is complete, to the list.
  zHResult FinishAttribute();
  // Reports the start tag. `empty` says that the element has no content ("<a/>").
  zHResult FinishStartTag(bool empty);
  // Reports the end of the innermost element.
  zHResult FinishElement();
  // Returns where the comment, CDATA section or instruction ends, or null if it continues in the
  // next chunk.
  const char* EndOfPassedThrough();
  // Returns where the document type declaration ends, or null if it continues in the next chunk.
  const char* EndOfDoctype();
  // Returns the result code for a document that ends here.
  zHResult UnfinishedCode() const;

  TokenSink& sink_;
  const TokenizerOptions& options_;

  const char* begin_ = nullptr;  // the beginning of the chunk
  const char* at_ = nullptr;     // what is read next
  const char* end_ = nullptr;    // the end of the chunk
  bool last_ = false;            // no more chunks follow
  int64_t earlier_ = 0;          // how many bytes the earlier chunks had

  State state_ = State::kDocumentStart;
  Token token_ = Token::kNone;  // the part that is being read or was read last
  bool root_seen_ = false;      // the start tag of the root element has been read
  OpenElements open_;
  zHroAttrList attributes_;              // of the start tag that is being read
  std::unique_ptr<zHroAttr> attribute_;  // the attribute that is being read
  char quote_ = 0;                       // the quotation mark that ends its value
  Buffer text_;      // the name of a reference, or the new value of an attribute
  char keyword_[7];  // what comes after "<!"
  // How many of the expected characters have matched so far: those of the byte-order mark, of the
  // keyword or of the name in an end tag, or those that end a comment.
  size_t matched_ = 0;
  bool in_subset_ = false;  // between the brackets of a document type declaration
};

}  // namespace zhro
