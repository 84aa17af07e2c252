// Reads an XML text without keeping it in memory: the parser calls the caller's handler for each
// tag and each text that it finds. (Parsers of this kind are called SAX.) Nothing in this process
// uses it: the updater reads its list with raw_parser.h.
#pragma once

#include <cstdint>
#include <memory>

#include "common_lib/xml/attribute_list.h"
#include "common_lib/xml/core/processor.h"
#include "common_lib/xml/initializer.h"
#include "common_lib/xml/string.h"

namespace kro::Xml::Sax {

// The caller of the parser implements this. Each function returns 0 to let the parser continue; any
// other value ends the parse. The strings and the attributes are valid only during the call, but
// the handler may keep a copy of the attribute list.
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
  // Called with comments, instructions, CDATA sections and the document type declaration, which the
  // parser doesn't interpret. `kind` is a zHroSkippedKind.
  virtual int32_t skippedText(void* userData, int32_t kind, const String* text) = 0;
  // Called for a reference that the parser can't resolve, with the text between "&" and ";". `kind`
  // is a zHroEntityKind.
  virtual int32_t entityData(void* userData, int32_t kind, const String* text) = 0;
  // Called once when a parse fails or is ended, with the code that `parse` returns. The result
  // doesn't matter.
  virtual int32_t fatalError(void* userData, int32_t code) = 0;
};

// Only one thread at a time may use a parser. The handler is called while `parse` runs. It may call
// `reset` and the functions whose names begin with "set", but not `parse` and `terminate`, which
// return kInvalidArgument there.
class Parser {
 public:
  Parser();
  ~Parser();
  Parser(const Parser&) = delete;
  Parser& operator=(const Parser&) = delete;

  // Makes the parser usable. All other functions do nothing before this has been called. Returns 0,
  // a negative code if it fails, or kAlreadyInitialized, which is positive, if it was called
  // before.
  int32_t initialize(const Initializer* initializer);
  int32_t terminate();

  void setDocumentHandler(DocumentHandler* handler);
  // Sets the pointer that the handler gets in each call.
  void setUserData(void* userData);
  // Sets whether white space directly after a tag is dropped. The default is true.
  void setSkipIgnorableWhiteSpace(bool flag);
  // Sets whether references in texts and in the values of attributes are replaced by the characters
  // that they mean. The default is false.
  void setResolveEntity(bool flag);

  // Reads the next piece of a document, which must not be empty. `last` says that no more pieces
  // follow.
  //
  // Returns 0 if the document is complete and kMoreInput if it isn't. Returns kStopped if the
  // handler has ended the parse, and a negative code if the text has an error. After any result
  // except kMoreInput, the next call begins a new document.
  int32_t parse(const String* text, bool last);
  // Drops a document that isn't complete.
  int32_t reset();

 private:
  class Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace kro::Xml::Sax
