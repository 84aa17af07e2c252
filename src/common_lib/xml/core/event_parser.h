// Reads an XML document in chunks and reports what it finds to a receiver, piece by piece.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string_view>

#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/core/processor.h"
#include "common_lib/xml/core/tokenizer.h"

// Belongs to one thread at a time. The receiver is called inside Parse. It may drop the document
// there, change the options and name another receiver, but Parse, SaveContext and Resume refuse it.
class zHroXMLParser : public zhro::CoreObject, private zhro::TokenSink {
 public:
  zHroXMLParser() = default;
  zHroXMLParser(const zHroXMLParser&) = delete;
  zHroXMLParser& operator=(const zHroXMLParser&) = delete;

  // In offset mode text arrives with its place in the document. A receiver can't be taken away
  // while it is called.
  void SetProcessor(zHroXMLProcessor* processor, bool offset_mode);
  void SetUserContext(void* ctx) { context_.user_context = ctx; }

  void SkipIgnorableWhiteSpace(bool flag) { context_.options.skip_white_space = flag; }
  void SetResolveEntity(bool flag) { context_.options.resolve_text = flag; }
  void SetResolveAttributeEntity(bool flag) { context_.options.resolve_attributes = flag; }

  // 0 when the document is complete, kMoreInput before that. Any other code has gone to the
  // receiver's fatalError, and the next call begins a new document. Only what keeps a parse from
  // beginning is not told to the receiver: none is set, no memory, a chunk of 2 GB or more, a call
  // by the receiver.
  zHResult Parse(std::string_view chunk, bool last);
  // Drops a document that is not complete. From a receiver: when the chunk has been read.
  void Reset();
  // The receiver is being called.
  bool parsing() const { return parsing_; }

  // Puts the open document aside with its receiver and options, so that another can be read. Gives
  // the number to resume it with, -1 when 16 are put aside or when refused, -2 without memory.
  int32_t SaveContext();
  // Drops the open document for the saved one. -1 when there is none with that number, or when
  // refused.
  int32_t Resume(int32_t index);

 protected:
  // Tells the receiver. Front ends have codes of their own for it.
  virtual void ReportError(zHResult code);

 private:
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
  zHResult Characters(std::string_view text, int64_t offset);

  Context context_;
  bool parsing_ = false;
  bool reset_wanted_ = false;
  std::array<std::unique_ptr<Context>, 16> saved_;
};
