// The public handle of an XML document: build one, look around in it, write it as text.
//
// Operations that look for a node give invalidNodeId when there is none. Those that make or move
// one give an id whose `node` is 0 instead, and leave the reason in getStatus. Names and texts are
// copied into the document; what it gives out stays valid until it changes.
#pragma once

#include <cstdint>
#include <memory>

#include "common_lib/xml/attribute_list.h"
#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/dom/doc.h"
#include "common_lib/xml/initializer.h"
#include "common_lib/xml/node_id.h"
#include "common_lib/xml/string.h"

namespace kro::Xml {

struct SerializeParameter {
  uint32_t declaration = 0;  // bit 0: begin with the XML declaration
  uint32_t reserved[4] = {};
};

namespace Dom {

class NodeList;

// Empty until `initialize`; one thread at a time. A copy works on the same document, which ends
// with the handle that was initialised.
class Document {
 public:
  Document() = default;
  Document(const Document& other) : document_(other.document_) {}
  Document& operator=(const Document& other);  // an empty `other` changes nothing

  int32_t initialize(const Initializer* initializer);  // an empty document to be built
  int32_t terminate();
  bool isAvailable() const { return document_ != nullptr; }
  bool isReadOnly() const;

  // The outcome of the last operation that edited the tree or looked for a parent.
  int32_t getStatus() const;
  void resetStatus();

  NodeId getDocRoot() const;  // the parent of the root element
  NodeId getRoot() const;     // the root element
  NodeId getXmlMeta() const;  // the first declaration before it
  NodeId getFirstChild(NodeId node) const;
  NodeId getLastChild(NodeId node) const;
  NodeId getSibling(NodeId node) const;
  NodeId getParent(NodeId node) const;
  bool hasChildNodes(NodeId node) const;

  int32_t getNodeType(NodeId node) const;  // zHroNodeType, or -1 for no node
  String getNodeName(NodeId node) const;
  String getText(NodeId node) const;
  String getSkippedText(NodeId node) const;
  int32_t getEntityType(NodeId node) const;
  String getEntity(NodeId node) const;

  bool hasAttributes(NodeId node) const;
  NodeId getFirstAttr(NodeId node) const;
  NodeId getNextAttr(NodeId attr) const;
  String getAttrName(NodeId attr) const;
  String getAttrValue(NodeId attr) const;
  String getAttribute(NodeId node, const String* name) const;

  // Replace what `out` held.
  int32_t getChildNodes(NodeId node, NodeList* out) const;
  int32_t getAttributes(NodeId node, NodeList* out) const;
  int32_t getElementsByTagName(NodeId node, const String* name, NodeList* out) const;

  // An element with or without attributes and text, as the last child of `parent` or on its own.
  // What is on its own belongs to the caller until it is inserted or deleted. Without a name, as
  // without text for a text node, these give invalidNodeId.
  NodeId addElementChild(NodeId parent, const String* name, const AttributeList* attributes,
                         const String* text);
  NodeId createElement(const String* name, const AttributeList* attributes, const String* text);
  NodeId createTextNode(const String* text);
  // Puts `node` directly after `reference`, or first when that is no node.
  NodeId insertNode(NodeId parent, NodeId reference, NodeId node);
  NodeId removeChild(NodeId child, NodeId parent);
  int32_t recurseDelete(NodeId node);  // with everything below it

  int32_t setText(NodeId node, const String* text);
  int32_t setAttribute(NodeId node, const String* name, const String* value);
  int32_t setAttrValue(NodeId node, const String* name, const String* value) {
    return setAttribute(node, name, value);
  }
  int32_t setAttributeList(NodeId node, const AttributeList* attributes);
  int32_t removeAttribute(NodeId node, const String* name);
  int32_t removeAttributes(NodeId node);

  // Makes a document that was loaded editable.
  NodeId setWritable();
  NodeId importNode(NodeId parent, NodeId reference, const Document* source, NodeId sourceNode);
  int32_t importParent(const Document* source, NodeId node);

  // `out` views a text that this handle keeps until the next call or its end, with a zero byte
  // after it.
  int32_t serialize(const SerializeParameter* parameter, String* out);

 private:
  std::unique_ptr<zHroDoc> own_;
  zHroDoc* document_ = nullptr;  // own_, or that of the handle this one was copied from
  zhro::Buffer text_;
};

}  // namespace Dom
}  // namespace kro::Xml
