/*
 * Connects the public SAX interface to the parser core. `parse` passes the text to the core, the
 * core calls the Adapter for what it finds, and the Adapter wraps the pieces in public types and
 * calls the caller's handler. The handler's result goes back to the core unchanged. Until
 * `initialize` has created the Impl, the setters do nothing and the other functions return
 * kNotInitialized.
 */
#include "common_lib/xml/sax/parser.h"

#include <new>

#include "common_lib/xml/core/event_parser.h"
#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/result.h"

namespace kro::Xml::Sax {

// Receives the events of the parser core and calls the caller's handler, with the types and codes
// of the public interface. It isn't in an anonymous namespace because Parser::Impl, which isn't in
// one either, has it as a member.
class Adapter final : public zHroXMLProcessor {
 public:
  void set_handler(DocumentHandler* handler) { handler_ = handler; }

  int32_t startDocument(void* ctx) override { return handler_->startDocument(ctx); }
  int32_t startElement(void* ctx, const char* name, int32_t length,
                       zHroAttrList& attributes) override {
    const String name_view = View(name, length);
    const AttributeList attribute_view(attributes);
    return handler_->startElement(ctx, &name_view, &attribute_view);
  }
  int32_t characters(void* ctx, const char* text, int32_t length) override {
    const String view = View(text, length);
    return handler_->characters(ctx, &view);
  }
  int32_t endElement(void* ctx, const char* name, int32_t length) override {
    const String view = View(name, length);
    return handler_->endElement(ctx, &view);
  }
  int32_t endDocument(void* ctx) override { return handler_->endDocument(ctx); }
  int32_t skippedText(void* ctx, int32_t kind, const char* text, int32_t length) override {
    const String view = View(text, length);
    return handler_->skippedText(ctx, kind, &view);
  }
  int32_t entityData(void* ctx, int32_t kind, const char* text, int32_t length) override {
    const String view = View(text, length);
    return handler_->entityData(ctx, kind, &view);
  }
  int32_t fatalError(void* ctx, int32_t code) override {
    return handler_->fatalError(ctx, zHResultToResultType(code));
  }

 private:
  // `length` must not be negative: the cast would turn -1 into 4294967295.
  static String View(const char* text, int32_t length) {
    return {text, static_cast<uint32_t>(length)};
  }

  DocumentHandler* handler_ = nullptr;
};

// The core keeps a pointer to the adapter. The adapter is declared first and is therefore
// destroyed last, so that pointer stays valid for the core's whole life.
class Parser::Impl : public zhro::CoreObject {
 public:
  Adapter adapter;
  zHroXMLParser core;
};

// Defined here because the unique_ptr can delete an Impl only where that type is complete.
Parser::Parser() = default;
Parser::~Parser() = default;

int32_t Parser::initialize(const Initializer* initializer) {
  if (impl_) return kAlreadyInitialized;
  if (!initializer || !initializer->isInitialized()) return kNotInitialized;
  impl_.reset(new (std::nothrow) Impl);
  return impl_ ? 0 : kOutOfMemory;
}

int32_t Parser::terminate() {
  if (!impl_) return kNotInitialized;
  // The handler runs inside the core's Parse, so deleting the core now would destroy an object
  // whose function is still running.
  if (impl_->core.parsing()) return kInvalidArgument;
  impl_.reset();
  return 0;
}

void Parser::setDocumentHandler(DocumentHandler* handler) {
  if (!impl_) return;
  // The adapter gets its handler before the core gets the adapter, so handler_ isn't null when an
  // event arrives. For a null handler the adapter keeps its old pointer, and the core is detached
  // from the adapter instead.
  if (handler) impl_->adapter.set_handler(handler);
  impl_->core.SetProcessor(handler ? &impl_->adapter : nullptr, false);
}

void Parser::setUserData(void* userData) {
  if (impl_) impl_->core.SetUserContext(userData);
}

void Parser::setSkipIgnorableWhiteSpace(bool flag) {
  if (impl_) impl_->core.SkipIgnorableWhiteSpace(flag);
}

void Parser::setResolveEntity(bool flag) {
  if (!impl_) return;
  impl_->core.SetResolveEntity(flag);
  impl_->core.SetResolveAttributeEntity(flag);
}

int32_t Parser::parse(const String* text, bool last) {
  if (!impl_) return kNotInitialized;
  // Since an empty text is refused, `last` has to come with the final characters and can't be sent
  // alone afterwards.
  if (!text || text->empty()) return kInvalidArgument;
  return zHResultToResultType(impl_->core.Parse(text->view(), last));
}

int32_t Parser::reset() {
  if (!impl_) return kNotInitialized;
  impl_->core.Reset();
  return 0;
}

}  // namespace kro::Xml::Sax
