/*
 * Ties the XML library to the engine's heap through one shared object that is both the library's
 * allocator and the holder of its initializer. Builders and parsers start from that initializer
 * unless the caller passes another, so OruXml::init has to run before the first of them that
 * relies on it.
 */
#include "dreb/base/xml.h"

#include "base/no_destructor.h"
#include "dreb/base/heap.h"

namespace oru {
namespace {

struct EngineXml : kro::Xml::MemAllocator {
  void* allocate(size_t size, void*) override { return OruHeap::malloc(size); }
  void deallocate(void* block, void*) override { OruHeap::free(block); }

  kro::Xml::Initializer initializer;
};

EngineXml& TheXml() {
  // Without a destructor at exit, the allocator stays valid for blocks that are freed late.
  static base::NoDestructor<EngineXml> xml;
  return *xml;
}

kro::Xml::Initializer* OrTheEngines(kro::Xml::Initializer* initializer) {
  return initializer != nullptr ? initializer : &TheXml().initializer;
}

}  // namespace

void OruXml::init() {
  const kro::Xml::InitParameter parameter = {.allocator = &TheXml()};
  TheXml().initializer.initialize(&parameter);
}

void OruXml::term() { TheXml().initializer.terminate(); }

OruXmlDocBuilder::OruXmlDocBuilder(kro::Xml::Initializer* initializer) {
  initialize(OrTheEngines(initializer));
}

int32_t OruXmlDocBuilder::serialize(kro::Xml::String& text) {
  const kro::Xml::SerializeParameter parameter = {.declaration = 1};
  return Document::serialize(&parameter, &text);
}

OruXmlParser::OruXmlParser(OruXmlDocumentHandler& handler, kro::Xml::Initializer* initializer) {
  initialize(OrTheEngines(initializer));
  setDocumentHandler(&handler);
}

int32_t OruXmlParser::parse(const char* data, uint32_t size, bool last) {
  const kro::Xml::String text(data, size);
  return Parser::parse(&text, last);
}

}  // namespace oru
