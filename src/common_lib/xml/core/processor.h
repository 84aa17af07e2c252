// The receiver that the event parser (event_parser.h) calls for everything that it finds in an XML
// text.
#pragma once

#include <cstdint>

class zHroAttrList;

// What kind of text `skippedText` gets. Long texts come in several pieces. The kinds whose names
// end in Piece mean that more pieces follow. The last piece ends with the closing characters, "-->"
// for a comment.
enum zHroSkippedKind : int32_t {
  kDoctypePiece = 4,
  kDoctype = 5,
  kInstructionPiece = 6,
  kInstruction = 7,
  kCDataPiece = 8,
  kCData = 9,
  kCommentPiece = 10,
  kComment = 11,
};

// What kind of reference `entityData` gets.
enum zHroEntityKind : int32_t {
  kUnknownEntity = 5,       // a name that XML doesn't define, as in "&name;"
  kMalformedReference = 7,  // a wrong number, as in "&#x;"
};

// Each function returns 0 to let the parser continue. Any other value ends the parse.
//
// `ctx` is the pointer that the caller has given to the parser with SetUserContext. Texts and names
// are valid only during the call. Names of elements end with a zero byte. Texts don't.
class zHroXMLProcessor {
 public:
  virtual ~zHroXMLProcessor() = default;
  virtual int32_t startDocument(void* ctx) = 0;
  virtual int32_t startElement(void* ctx, const char* name, int32_t nameLength,
                               zHroAttrList& attributes) = 0;
  // Called with the text of an element. Long text may arrive in several calls.
  virtual int32_t characters(void* ctx, const char* text, int32_t length) = 0;
  virtual int32_t endElement(void* ctx, const char* name, int32_t nameLength) = 0;
  virtual int32_t endDocument(void* ctx) = 0;
  // Called with comments, instructions, CDATA sections and the document type declaration, which the
  // parser doesn't interpret. `kind` is a zHroSkippedKind.
  virtual int32_t skippedText(void* ctx, int32_t kind, const char* text, int32_t length) = 0;
  // Called for a reference that the parser can't resolve, with the text between "&" and ";". `kind`
  // is a zHroEntityKind.
  virtual int32_t entityData(void* ctx, int32_t kind, const char* text, int32_t length) = 0;
  // Never called.
  virtual int32_t dataType(void*, int32_t, const char*, int32_t) { return 0; }
  // Called once when a parse fails or is ended. The result doesn't matter.
  virtual int32_t fatalError(void* ctx, int32_t code) = 0;
  // Called instead of the other `characters` if the parser is in offset mode. The last argument is
  // the offset of the text in the document.
  virtual int32_t characters(void*, const char*, int32_t, int32_t) { return 0; }
};
