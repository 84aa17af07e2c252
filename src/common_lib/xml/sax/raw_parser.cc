/*
 * Passes the calls of the updater's SAX parser to the core and translates its result codes. Each
 * Impl is matched by one instance count, taken in Initialize and given back in Terminate.
 */
#include "common_lib/xml/sax/raw_parser.h"

#include <new>
#include <string_view>

#include "common_lib/xml/core/event_parser.h"
#include "common_lib/xml/core/result.h"

namespace kro::zHro::SAX {

class Parser::Impl final : public zHroXMLParser {
 private:
  // Translates the code before the core reports it, so the handler's fatalError sees the same
  // value that Parse returns.
  void ReportError(zHResult code) override { zHroXMLParser::ReportError(zHResultToResult_t(code)); }
};

Parser::Parser() = default;
Parser::~Parser() { Terminate(); }

int32_t Parser::Initialize(const InitParam*) {
  // kNotInitialized is expected on the first call and ignored. An old parser is gone from here on,
  // even if a later step fails.
  if (Terminate() == kInvalidArgument) return kInvalidArgument;
  if (int32_t result = IncrementInstanceCount(); result < 0) return result;
  impl_.reset(new (std::nothrow) Impl);
  if (impl_) return 0;
  DecrementInstanceCount();
  return zHResultToResult_t(zhro::kNoMemory);
}

int32_t Parser::Terminate() {
  if (!impl_) return kNotInitialized;
  if (impl_->parsing()) return kInvalidArgument;
  impl_.reset();
  DecrementInstanceCount();
  return 0;
}

void Parser::SetHandler(DocumentHandler* handler) {
  if (impl_) impl_->SetProcessor(handler, false);
}

void Parser::SetHandler2(DocumentHandler* handler) {
  if (impl_) impl_->SetProcessor(handler, true);
}

void Parser::SetUserData(void* userData) {
  if (impl_) impl_->SetUserContext(userData);
}

void Parser::SkipIgnorableWhiteSpace(bool flag) {
  if (impl_) impl_->SkipIgnorableWhiteSpace(flag);
}

void Parser::SetResolveEntity(bool flag) {
  if (impl_) impl_->SetResolveEntity(flag);
}

void Parser::SetResolveAttributeEntity(bool flag) {
  if (impl_) impl_->SetResolveAttributeEntity(flag);
}

int32_t Parser::Parse(const uint8_t* bytes, uint32_t length, bool last) {
  if (!impl_) return kNotInitialized;
  // Null with length 0 is accepted, so a caller can send `last` without any bytes.
  if (!bytes && length > 0) return kInvalidArgument;
  const std::string_view chunk(reinterpret_cast<const char*>(bytes), length);
  return zHResultToResult_t(impl_->Parse(chunk, last));
}

int32_t Parser::Reset() {
  if (!impl_) return kNotInitialized;
  impl_->Reset();
  return 0;
}

// The result is an index or a negative number, not a result code, so it isn't translated.
int32_t Parser::SaveContext() { return impl_ ? impl_->SaveContext() : -1; }

int32_t Parser::Resume(int32_t index) {
  if (!impl_) return kNotInitialized;
  return impl_->Resume(index) == 0 ? 0 : kInvalidArgument;
}

}  // namespace kro::zHro::SAX
