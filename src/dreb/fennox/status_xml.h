// The state of a fennox engine as an XML document, for developers:
//
//   <ztproject fmt="fennox-status" version="1000"><chunk_status chunk_count="2">
//     <chunks language_mask="1"><chunk id="0" locus="3"/><chunk id="1" locus="0"
//     req_locus="3"/></chunks>
//     <scenarios><scenario>1</scenario></scenarios></chunk_status></ztproject>
#pragma once

#include <cstdint>

#include "dreb/base/xml.h"
#include "dreb/fennox/chunk.h"

namespace oru {

// Writes one document.
class OruFennoxStatusXmlDocBuilder : private OruXmlDocBuilder {
 public:
  // Makes the whole text first, and then writes the file.
  int32_t build(const char* path, const OruFennoxLocusList& status, const OruFennoxToDoList& to_do,
                uint64_t language_mask);

 private:
  using Node = kro::Xml::Dom::NodeId;

  Node Add(Node parent, const char* name, const char* text = nullptr);
  void Set(Node element, const char* name, const char* value);

  int32_t failure_ = 0;  // the first failure of Add or Set
};

}  // namespace oru
