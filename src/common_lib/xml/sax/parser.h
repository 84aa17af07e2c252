// The event parser of the public XML interface.
#pragma once

#include <cstdint>
#include <memory>

#include "common_lib/xml/attribute_list.h"
#include "common_lib/xml/core/processor.h"
#include "common_lib/xml/initializer.h"
#include "common_lib/xml/string.h"

namespace kro::Xml::Sax {

// Implemented by the parser's user. Each call returns 0 to go on; anything else ends the parse.
// What it is given is valid during the call only; a copy of the attributes may be kept.
class DocumentHandler {
 public:
  virtual ~DocumentHandler() = default;
  virtual int32_t startDocument(void* userData) = 0;
  virtual int32_t startElement(void* userData, const String* name,
                               const AttributeList* attributes) = 0;
  // Text may come in several pieces.
  virtual int32_t characters(void* userData, const String* text) = 0;
  virtual int32_t endElement(void* userData, const String* name) = 0;
  virtual int32_t endDocument(void* userData) = 0;
  // `kind` is a zHroSkippedKind and, for references that could not be resolved, a zHroEntityKind.
  virtual int32_t skippedText(void* userData, int32_t kind, const String* text) = 0;
  virtual int32_t entityData(void* userData, int32_t kind, const String* text) = 0;
  // Once for each failed parse, with the code that `parse` returns. The result is ignored.
  virtual int32_t fatalError(void* userData, int32_t code) = 0;
};

// Belongs to one thread at a time; the handler is called inside `parse`. It may call `reset` there,
// change the options and name another handler in its place, but `parse` and `terminate` refuse it
// with kInvalidArgument.
class Parser {
 public:
  Parser();
  ~Parser();
  Parser(const Parser&) = delete;
  Parser& operator=(const Parser&) = delete;

  // The initializer must outlive this. kAlreadyInitialized, a positive value, changes nothing.
  int32_t initialize(const Initializer* initializer);
  int32_t terminate();

  // These do nothing before `initialize`.
  void setDocumentHandler(DocumentHandler* handler);
  void setUserData(void* userData);
  void setSkipIgnorableWhiteSpace(bool flag);  // behind tags; on at first
  void setResolveEntity(bool flag);            // in text and in attribute values; off at first

  // Feeds the next piece of a document, which must not be empty. 0 when the document is complete;
  // kMoreInput before that and kStopped when the handler ended it, both positive; else what is
  // wrong. After the end of a document, good or bad, the next call begins another.
  int32_t parse(const String* text, bool last);
  int32_t reset();  // drops a document that is not complete

 private:
  class Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace kro::Xml::Sax
