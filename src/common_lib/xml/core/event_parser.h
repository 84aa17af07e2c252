// The event parser of the parser core (zHro): reads an XML text, which may come in several chunks,
// and tells a receiver (processor.h) about each tag and each text in it. The two public SAX parsers
// are built on it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string_view>

#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/core/processor.h"
#include "common_lib/xml/core/tokenizer.h"

// Only one thread at a time may use a parser. The receiver is called while Parse runs. During such
// a call it may use Reset, SetProcessor and the functions that set options. Parse, SaveContext and
// Resume fail.
class zHroXMLParser : public zhro::CoreObject, private zhro::TokenSink {
 public:
  zHroXMLParser() = default;
  zHroXMLParser(const zHroXMLParser&) = delete;
  zHroXMLParser& operator=(const zHroXMLParser&) = delete;

  // Sets the receiver. If `offset_mode` is true, it also gets the offset of each text in the
  // document. Null removes the receiver, but is ignored if the receiver itself passes it.
  void SetProcessor(zHroXMLProcessor* processor, bool offset_mode);
  // Sets the pointer that the receiver gets as `ctx` in each call.
  void SetUserContext(void* ctx) { context_.user_context = ctx; }

  // Sets TokenizerOptions::skip_white_space.
  void SkipIgnorableWhiteSpace(bool flag) { context_.options.skip_white_space = flag; }
  // Sets TokenizerOptions::resolve_text.
  void SetResolveEntity(bool flag) { context_.options.resolve_text = flag; }
  // Sets TokenizerOptions::resolve_attributes.
  void SetResolveAttributeEntity(bool flag) { context_.options.resolve_attributes = flag; }

  // Reads the next chunk of a document. `last` is true for the final chunk. Returns 0 if the
  // document is complete and kMoreInput if it isn't.
  //
  // Any other code means that the document has an error or that the receiver has ended the parse.
  // The receiver's fatalError has been called with the code, and the next call of Parse begins a
  // new document. fatalError isn't called if Parse can't even begin: if there is no receiver or no
  // memory, if the chunk has 2 GB or more, or if the receiver itself calls Parse.
  zHResult Parse(std::string_view chunk, bool last);
  // Drops a document that isn't complete. If the receiver calls this, the document is dropped when
  // the current chunk has been read.
  void Reset();
  // Returns whether Parse is running. Only the receiver can get `true`, because nobody else may use
  // the parser at that time.
  bool parsing() const { return parsing_; }

  // Puts the current document aside, with its receiver and its options, so that another document
  // can be read. Returns a number for Resume. Returns -1 if 16 documents have been put aside or if
  // the receiver calls this, and -2 if there is no memory.
  int32_t SaveContext();
  // Continues with a document that SaveContext has put aside. The current document is dropped.
  // Returns 0, or -1 if there is no such document or if the receiver calls this.
  int32_t Resume(int32_t index);

 protected:
  // Calls the receiver's fatalError. A public parser overrides this to translate the code into one
  // of its own.
  virtual void ReportError(zHResult code);

 private:
  // Everything that belongs to one document, and that SaveContext puts aside.
  struct Context : zhro::CoreObject {
    zHroXMLProcessor* processor = nullptr;
    void* user_context = nullptr;
    bool offset_mode = false;
    zhro::TokenizerOptions options;
    std::unique_ptr<zhro::Tokenizer> document;  // null between documents
  };

  zHResult StartTag(std::string_view name, zHroAttrList& attributes) override;
  zHResult EndTag(std::string_view name) override;
  zHResult Text(std::string_view text) override;
  zHResult ReferenceInText(const zhro::Reference& reference) override;
  zHResult PassedThrough(zHroSkippedKind kind, std::string_view piece) override;
  // Passes text to the receiver. `offset` is its position in the document.
  zHResult Characters(std::string_view text, int64_t offset);

  Context context_;
  bool parsing_ = false;       // Parse runs
  bool reset_wanted_ = false;  // the receiver has called Reset
  std::array<std::unique_ptr<Context>, 16> saved_;
};
