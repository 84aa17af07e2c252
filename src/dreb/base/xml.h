// XML on the engine's heap. Results are those of the XML library. A document or a parser belongs to
// one thread at a time, and has to be destroyed before OruXml::term.
#pragma once

#include <cstdint>

#include "common_lib/xml/document.h"
#include "common_lib/xml/initializer.h"
#include "common_lib/xml/sax/parser.h"

namespace oru {

// The engine's instance of the XML library. A second `init` or `term` does nothing.
class OruXml {
 public:
  static void init();
  static void term();
};

// Builds one document.
class OruXmlDocBuilder : private kro::Xml::Dom::Document {
 public:
  // If `initializer` is null, the engine's is used. getStatus shows whether the document could be
  // created.
  explicit OruXmlDocBuilder(kro::Xml::Initializer* initializer = nullptr);
  OruXmlDocBuilder(const OruXmlDocBuilder&) = delete;
  OruXmlDocBuilder& operator=(const OruXmlDocBuilder&) = delete;

  using Document::addElementChild;
  using Document::createElement;
  using Document::getDocRoot;
  using Document::getStatus;
  using Document::insertNode;
  using Document::setAttribute;
  using Document::setText;

  // Writes the document as text, including its XML declaration. `text` is valid until the next call
  // or until the builder is destroyed.
  int32_t serialize(kro::Xml::String& text);
};

using OruXmlDocumentHandler = kro::Xml::Sax::DocumentHandler;

class OruXmlParser : private kro::Xml::Sax::Parser {
 public:
  // If `initializer` is null, the engine's is used.
  explicit OruXmlParser(OruXmlDocumentHandler& handler,
                        kro::Xml::Initializer* initializer = nullptr);

  using Parser::reset;
  using Parser::setResolveEntity;
  using Parser::setSkipIgnorableWhiteSpace;

  int32_t parse(const char* data, uint32_t size, bool last);
};

}  // namespace oru
