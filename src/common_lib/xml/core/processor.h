// What the event parser reports to. Each call returns 0 to go on; anything else ends the parse.
//
// `ctx` is the parser's user context. Texts are slices of the caller's chunk or of the parser's
// buffers, valid during the call only and not terminated; element names are terminated.
#pragma once

#include <cstdint>

class zHroAttrList;

// What `skippedText` reports: a piece with more to come, and the last piece, which ends with the
// closing delimiter.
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

// What `entityData` reports.
enum zHroEntityKind : int32_t {
  kUnknownEntity = 5,
  kMalformedReference = 7,
};

class zHroXMLProcessor {
 public:
  virtual ~zHroXMLProcessor() = default;
  virtual int32_t startDocument(void* ctx) = 0;
  virtual int32_t startElement(void* ctx, const char* name, int32_t nameLength,
                               zHroAttrList& attributes) = 0;
  virtual int32_t characters(void* ctx, const char* text, int32_t length) = 0;
  virtual int32_t endElement(void* ctx, const char* name, int32_t nameLength) = 0;
  virtual int32_t endDocument(void* ctx) = 0;
  virtual int32_t skippedText(void* ctx, int32_t kind, const char* text, int32_t length) = 0;
  virtual int32_t entityData(void* ctx, int32_t kind, const char* text, int32_t length) = 0;
  virtual int32_t dataType(void*, int32_t, const char*, int32_t) { return 0; }  // never called
  // Once for each failed parse; the result is ignored.
  virtual int32_t fatalError(void* ctx, int32_t code) = 0;
  // In place of the other `characters` in offset mode: where in the whole document the text lies.
  virtual int32_t characters(void*, const char*, int32_t, int32_t) { return 0; }
};
