#include "common_lib/xml/core/event_parser.h"

#include <algorithm>
#include <limits>
#include <new>
#include <utility>

#include "base/scope_exit.h"

namespace {

int32_t Length(std::string_view text) { return static_cast<int32_t>(text.size()); }

// Translates what a function of the receiver has returned into a code for the tokenizer.
zHResult GoOn(int32_t answer) { return answer == 0 ? 0 : zhro::kStopped; }

}  // namespace

void zHroXMLParser::SetProcessor(zHroXMLProcessor* processor, bool offset_mode) {
  if (parsing_ && processor == nullptr) return;
  context_.processor = processor;
  context_.offset_mode = offset_mode;
}

zHResult zHroXMLParser::Parse(std::string_view chunk, bool last) {
  if (!context_.processor) return zhro::kNoProcessor;
  if (parsing_ || chunk.size() > std::numeric_limits<int32_t>::max()) {
    return zhro::kInvalidArgument;
  }
  const bool begins = !context_.document;
  if (begins) context_.document.reset(new (std::nothrow) zhro::Tokenizer(*this, context_.options));
  if (!context_.document) return zhro::kNoMemory;
  parsing_ = true;
  const base::ScopeExit end([this] { parsing_ = false; });
  reset_wanted_ = false;
  zHResult result = begins ? GoOn(context_.processor->startDocument(context_.user_context)) : 0;
  if (result == 0) result = context_.document->Feed(chunk, last);
  if (result != zhro::kMoreInput || reset_wanted_) context_.document.reset();
  if (result == zhro::kMoreInput) return result;
  if (result == 0) result = GoOn(context_.processor->endDocument(context_.user_context));
  if (result != 0) ReportError(result);
  return result;
}

void zHroXMLParser::Reset() {
  reset_wanted_ = true;
  if (!parsing_) context_.document.reset();
}

void zHroXMLParser::ReportError(zHResult code) {
  context_.processor->fatalError(context_.user_context, code);
}

int32_t zHroXMLParser::SaveContext() {
  const auto slot = std::find(saved_.begin(), saved_.end(), nullptr);
  if (parsing_ || slot == saved_.end()) return -1;
  slot->reset(new (std::nothrow) Context(std::move(context_)));
  if (!*slot) return -2;
  context_.processor = nullptr;
  context_.user_context = nullptr;
  return static_cast<int32_t>(slot - saved_.begin());
}

int32_t zHroXMLParser::Resume(int32_t index) {
  if (index < 0 || index >= static_cast<int32_t>(saved_.size()) || !saved_[index]) return -1;
  if (parsing_) return -1;
  context_ = std::move(*saved_[index]);
  saved_[index].reset();
  return 0;
}

zHResult zHroXMLParser::StartTag(std::string_view name, zHroAttrList& attributes) {
  return GoOn(context_.processor->startElement(context_.user_context, name.data(), Length(name),
                                               attributes));
}

zHResult zHroXMLParser::EndTag(std::string_view name) {
  return GoOn(context_.processor->endElement(context_.user_context, name.data(), Length(name)));
}

zHResult zHroXMLParser::Text(std::string_view text) {
  return Characters(text, context_.document->position() - Length(text));
}

zHResult zHroXMLParser::ReferenceInText(const zhro::Reference& reference) {
  const std::string_view text = reference.text();
  const int64_t end = context_.document->position();
  if (reference.kind() == zhro::kCharacterNumber) return Characters(text, end);
  if (reference.kind() <= zhro::kLastBuiltIn) {
    return Characters(text, end - static_cast<int64_t>(reference.written_size()));
  }
  int32_t answer = 0;
  if (!text.empty()) {
    answer = context_.processor->entityData(context_.user_context, reference.kind(), text.data(),
                                            Length(text));
  }
  return reference.kind() == zhro::kMalformedNumber ? zhro::kBadCharacterReference : GoOn(answer);
}

zHResult zHroXMLParser::PassedThrough(zHroSkippedKind kind, std::string_view piece) {
  return GoOn(
      context_.processor->skippedText(context_.user_context, kind, piece.data(), Length(piece)));
}

zHResult zHroXMLParser::Characters(std::string_view text, int64_t offset) {
  zHroXMLProcessor& processor = *context_.processor;
  void* ctx = context_.user_context;
  return GoOn(context_.offset_mode ? processor.characters(ctx, text.data(), Length(text),
                                                          static_cast<int32_t>(offset))
                                   : processor.characters(ctx, text.data(), Length(text)));
}
