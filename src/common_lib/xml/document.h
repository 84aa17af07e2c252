// The library's public interface to an XML document in memory: builds one, searches it, and writes
// it as text. To read a document from a text, use document_loader.h or, without keeping it in
// memory, sax/parser.h. Nothing in this process makes documents; the main system's transfers do.
//
// A function that looks for a node returns invalidNodeId if there is none. A function that makes,
// moves or changes a node returns an id whose `node` is 0 if it fails, and getStatus says why.
//
// Names and texts that the caller gives are copied into the document. Strings that the functions
// return are valid until the document changes.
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
  uint32_t declaration = 0;  // if bit 0 is set, the text begins with the XML declaration
  uint32_t reserved[4] = {};
};

namespace Dom {

class NodeList;

// This object only refers to a document. `initialize` makes the document, which is destroyed with
// the object for which `initialize` was called. Copies of that object refer to the same document,
// and must not be used after that. Only one thread at a time may use a document.
class Document {
 public:
  Document() = default;
  Document(const Document& other) : document_(other.document_) {}
  // Does nothing if `other` has no document.
  Document& operator=(const Document& other);

  // Makes an empty document.
  int32_t initialize(const Initializer* initializer);
  int32_t terminate();
  bool isAvailable() const { return document_ != nullptr; }
  bool isReadOnly() const;

  // Returns the result code of the last function that changed the document, or that looked for the
  // parent of a node.
  int32_t getStatus() const;
  void resetStatus();

  // Returns the node that stands for the document itself. The root element is its child.
  NodeId getDocRoot() const;
  // Returns the root element.
  NodeId getRoot() const;
  // Returns the first declaration or instruction before the root element. If there is none, the
  // result isn't invalidNodeId, but its `node` is 0.
  NodeId getXmlMeta() const;
  NodeId getFirstChild(NodeId node) const;
  // Returns the last child. If there is none, the result isn't invalidNodeId, but its `node` is 0.
  NodeId getLastChild(NodeId node) const;
  // Returns the next child of the same parent.
  NodeId getSibling(NodeId node) const;
  NodeId getParent(NodeId node) const;
  bool hasChildNodes(NodeId node) const;

  // Returns a zHroNodeType, or -1 if `node` refers to no node.
  int32_t getNodeType(NodeId node) const;
  // Returns the name of an element, or the text of any other node that has one, except a reference.
  String getNodeName(NodeId node) const;
  // Returns the text of a text node.
  String getText(NodeId node) const;
  // Returns the text of a CDATA section, an instruction, a document type declaration or a comment.
  String getSkippedText(NodeId node) const;
  // Returns which reference a node of type kEntityNode is: 0 to 4 for those to & " < > ' (such as
  // "&lt;"), and a zHroEntityType for any other.
  int32_t getEntityType(NodeId node) const;
  // Returns the text of a node of type kEntityNode: the name of a named reference, or the character
  // of a numeric one. There is none for & " < > '.
  String getEntity(NodeId node) const;

  bool hasAttributes(NodeId node) const;
  NodeId getFirstAttr(NodeId node) const;
  NodeId getNextAttr(NodeId attr) const;
  String getAttrName(NodeId attr) const;
  String getAttrValue(NodeId attr) const;
  // Returns the value of an element's attribute by its name.
  String getAttribute(NodeId node, const String* name) const;

  // Replaces the content of `out` with the children of a node.
  int32_t getChildNodes(NodeId node, NodeList* out) const;
  // Replaces the content of `out` with the attributes of an element.
  int32_t getAttributes(NodeId node, NodeList* out) const;
  // Replaces the content of `out` with the elements of this name among `node` and everything below
  // it. The name "*" means all elements.
  int32_t getElementsByTagName(NodeId node, const String* name, NodeList* out) const;

  // Makes an element and puts it after the other children of `parent`. `attributes` and `text` may
  // be null. Returns invalidNodeId if the name is empty.
  NodeId addElementChild(NodeId parent, const String* name, const AttributeList* attributes,
                         const String* text);
  // Makes an element that isn't in the tree yet. The caller must insert it (insertNode) or delete
  // it (recurseDelete). `attributes` and `text` may be null. Returns invalidNodeId if the name is
  // empty.
  NodeId createElement(const String* name, const AttributeList* attributes, const String* text);
  // Makes a text node that isn't in the tree yet. The caller must insert it (insertNode) or delete
  // it (recurseDelete). Returns invalidNodeId if the text is empty.
  NodeId createTextNode(const String* text);
  // Puts `node`, which isn't in the tree yet, directly after the child `reference` of `parent`. If
  // `reference` refers to no node, `node` becomes the first child.
  NodeId insertNode(NodeId parent, NodeId reference, NodeId node);
  // Takes a node out of the tree. The caller must insert it again (insertNode) or delete it
  // (recurseDelete).
  NodeId removeChild(NodeId child, NodeId parent);
  // Deletes a node with everything below it.
  int32_t recurseDelete(NodeId node);

  int32_t setText(NodeId node, const String* text);
  // Changes an attribute of an element, or adds it.
  int32_t setAttribute(NodeId node, const String* name, const String* value);
  // Does what setAttribute does.
  int32_t setAttrValue(NodeId node, const String* name, const String* value) {
    return setAttribute(node, name, value);
  }
  // Replaces all attributes of an element.
  int32_t setAttributeList(NodeId node, const AttributeList* attributes);
  int32_t removeAttribute(NodeId node, const String* name);
  // Removes all attributes of an element.
  int32_t removeAttributes(NodeId node);

  // Makes it possible to change a document that was read from a text. All ids of its nodes become
  // invalid. Returns the node that stands for the document itself.
  NodeId setWritable();
  // Copies a node of another document, with everything below it, and puts the copy directly after
  // the child `reference` of `parent`. Returns `parent`.
  NodeId importNode(NodeId parent, NodeId reference, const Document* source, NodeId sourceNode);
  // Puts a copy of the document `source` around this one: the copy's root element becomes the root,
  // and the old root element is put below it. `source` must not be read-only. `node` must refer to
  // a node, but it doesn't matter to which.
  int32_t importParent(const Document* source, NodeId node);

  // Writes the document as text. `out` refers to memory that this object keeps until the next call
  // of this function. A zero byte follows the text.
  int32_t serialize(const SerializeParameter* parameter, String* out);

 private:
  std::unique_ptr<zHroDoc> own_;
  zHroDoc* document_ = nullptr;  // either `own_` or that of the object from which this was copied
  zhro::Buffer text_;            // what `serialize` has written last
};

}  // namespace Dom
}  // namespace kro::Xml
