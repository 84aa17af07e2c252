// The second event parser: it needs no library instance, hands out the parser core's own types, and
// can tell where in the document a text lies.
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

// Results are the core's codes in this namespace's form, as zHResultToResult_t gives them.
constexpr int32_t kMoreInput = 0x00851001;
constexpr int32_t kNotInitialized = base::ErrorCode(0x80851001);
constexpr int32_t kInvalidArgument = base::ErrorCode(0x80851002);  // or no such saved document
constexpr int32_t kStopped = base::ErrorCode(0x80851101);          // by the handler

// Its fatalError gets the code that `Parse` returns.
using DocumentHandler = ::zHroXMLProcessor;

// Belongs to one thread at a time; the handler is called inside `Parse`. It may call `Reset` there,
// change the options and name another handler in its place, but all other calls refuse it:
// SaveContext with -1, the rest with kInvalidArgument. Parsers may be made and ended on several
// threads.
class Parser {
 public:
  Parser();
  ~Parser();
  Parser(const Parser&) = delete;
  Parser& operator=(const Parser&) = delete;

  // Begins afresh when it was initialised before. `param` is not used: memory comes from the one
  // allocator that the process has installed.
  int32_t Initialize(const InitParam* param);
  int32_t Terminate();

  // These do nothing before `Initialize`. Of the two handlers, the one that was set last counts;
  // the second gets text with its offset in the document.
  void SetHandler(DocumentHandler* handler);
  void SetHandler2(DocumentHandler* handler);
  void SetUserData(void* userData);
  void SkipIgnorableWhiteSpace(bool flag);  // behind tags; on at first
  void SetResolveEntity(bool flag);         // in text; off at first
  void SetResolveAttributeEntity(bool flag);

  // Feeds the next chunk. 0 when the document is complete and the positive kMoreInput before that.
  // After the end of a document, good or bad, the next call begins another.
  int32_t Parse(const uint8_t* bytes, uint32_t length, bool last);
  int32_t Reset();  // drops a document that is not complete

  // Puts the open document aside with its handler, so that another can be read. Gives the number to
  // resume it with, -1 when 16 are put aside, -2 without memory.
  int32_t SaveContext();
  int32_t Resume(int32_t index);

 private:
  class Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace SAX
}  // namespace kro::zHro
