// The SAX parser with which the updater reads its list. Unlike the one in parser.h, it needs no
// Initializer, its handler gets the types of the parser core (zHro), and it can report where in the
// document a text is.
#pragma once

#include <cstdint>
#include <memory>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/core/processor.h"

namespace kro::zHro {

using Attr = ::zHroAttr;
using AttributeList = ::zHroAttrList;

struct InitParam {
  MemAllocator* allocator = nullptr;
  void* userData = nullptr;
};

namespace SAX {

// The document isn't complete yet: call Parse with the next chunk.
constexpr int32_t kMoreInput = 0x00851001;
constexpr int32_t kNotInitialized = base::ErrorCode(0x80851001);
// An argument is wrong, there is no such saved document, or the handler has called a function that
// it must not call.
constexpr int32_t kInvalidArgument = base::ErrorCode(0x80851002);
// The handler has returned a value other than 0, which ends the parse.
constexpr int32_t kStopped = base::ErrorCode(0x80851101);

// The caller of the parser implements this. Its fatalError gets the code that Parse returns.
using DocumentHandler = ::zHroXMLProcessor;

// Only one thread at a time may use a parser. The handler is called while Parse runs. During such a
// call it may use only Reset and the functions that set the handler, the user data and the options.
//
// The functions return 0, one of the codes above, or another code of the parser core as
// zHResultToResult_t translates it.
class Parser {
 public:
  Parser();
  ~Parser();
  Parser(const Parser&) = delete;
  Parser& operator=(const Parser&) = delete;

  // Makes the parser usable. All other functions do nothing before this has been called. If it is
  // called again, it makes a new parser without a handler. `param` isn't used: the memory comes
  // from the allocator that kro::zHro::SetAllocator sets.
  int32_t Initialize(const InitParam* param);
  int32_t Terminate();

  // Sets the handler, in place of the previous one.
  void SetHandler(DocumentHandler* handler);
  // Sets the handler, in place of the previous one. This handler gets each text with its offset in
  // the document.
  void SetHandler2(DocumentHandler* handler);
  // Sets the pointer that the handler gets in each call.
  void SetUserData(void* userData);
  // Sets whether white space directly after a tag is dropped. The default is true.
  void SkipIgnorableWhiteSpace(bool flag);
  // Sets whether references in texts are replaced by the characters that they mean. The default is
  // false.
  void SetResolveEntity(bool flag);
  // Sets whether references in the values of attributes are replaced by the characters that they
  // mean. The default is false.
  void SetResolveAttributeEntity(bool flag);

  // Reads the next chunk of a document. `last` says that no more chunks follow. Returns 0 if the
  // document is complete and kMoreInput if it isn't. After any other code, and after a complete
  // document, the next call begins a new one.
  int32_t Parse(const uint8_t* bytes, uint32_t length, bool last);
  // Drops a document that isn't complete.
  int32_t Reset();

  // Puts the current document aside, with its handler, so that another document can be read.
  // Returns a number for Resume. Returns -1 if 16 documents have been put aside, and -2 if there is
  // no memory.
  int32_t SaveContext();
  // Continues with a document that SaveContext has put aside. The current document is dropped.
  int32_t Resume(int32_t index);

 private:
  class Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace SAX
}  // namespace kro::zHro
