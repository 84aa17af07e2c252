/*
 * Puts a public interface around the core document, zHroDoc: the methods check their arguments,
 * hand the core nodes on, and turn the answer into a NodeId, a String or a result code. document_
 * is the document in use. own_ holds it only in the object that created it with initialize;
 * assignment shares it without owning it, so the creator must keep it alive while others use it.
 * Before initialize or such an assignment, calls return values such as invalidNodeId, an empty
 * String or kNotInitialized. Only the node in a NodeId is used, so the caller must pass nodes of
 * the right document.
 */
#include "common_lib/xml/document.h"

#include "common_lib/xml/node_list.h"
#include "common_lib/xml/result.h"
#include "common_lib/xml/serializer.h"

namespace kro::Xml::Dom {
namespace {

// Null and empty count as the same. Methods that can't do without a name or text refuse both with
// this; the others use View, which turns both into an empty text.
bool Missing(const String* text) { return !text || text->empty(); }

std::string_view View(const String* text) { return text ? text->view() : std::string_view(); }

// Null stands for no attributes and is handed to the core as null.
const zHroAttrList* Core(const AttributeList* attributes) {
  return attributes ? attributes->core() : nullptr;
}

}  // namespace

// If `other` has no document, this object keeps its own. The second test matters after `b = a`: in
// `a = b`, terminate would otherwise delete the document that both of them use.
Document& Document::operator=(const Document& other) {
  if (!other.document_ || other.document_ == document_) return *this;
  // This also drops the text of an earlier serialize. The text that `other` holds isn't taken
  // over.
  terminate();
  document_ = other.document_;
  return *this;
}

// The members are set only when every step has succeeded. After a failure the object still has no
// document, and initialize may be called again.
int32_t Document::initialize(const Initializer* initializer) {
  if (document_) return kAlreadyInitialized;
  if (!initializer || !initializer->isInitialized()) return kNotInitialized;
  std::unique_ptr<zHroDoc> document(new (std::nothrow) zHroDoc);
  if (!document) return kOutOfMemory;
  const zHResult result = document->Initialize(true);
  if (result != 0) return zHResultToResultType(result);
  // The owner is the object that creates the document. Assigning the document to other objects
  // doesn't change it.
  document->set_owner(this);
  own_ = std::move(document);
  document_ = own_.get();
  return 0;
}

// In an object that got its document by assignment, own_ is empty, so only the link is cut and the
// document lives on. A second call returns kNotInitialized.
int32_t Document::terminate() {
  if (!document_) return kNotInitialized;
  text_ = zhro::Buffer();
  own_.reset();
  document_ = nullptr;
  return 0;
}

// Without a document nothing can be changed, so the answer is true.
bool Document::isReadOnly() const { return !document_ || document_->is_read_only(); }

int32_t Document::getStatus() const {
  return document_ ? zHResultToResultType(document_->status()) : kNotInitialized;
}

void Document::resetStatus() {
  if (document_) document_->reset_status();
}

NodeId Document::getDocRoot() const {
  return document_ ? NodeId(document_, document_->GetDocRoot(), false) : invalidNodeId;
}

NodeId Document::getRoot() const {
  return document_ ? NodeId::Of(document_, document_->GetRoot()) : invalidNodeId;
}

NodeId Document::getXmlMeta() const {
  return document_ ? NodeId(document_, document_->GetXMLMeta(), true) : invalidNodeId;
}

NodeId Document::getFirstChild(NodeId node) const {
  return document_ ? NodeId::Of(document_, document_->GetChild(node.node)) : invalidNodeId;
}

NodeId Document::getLastChild(NodeId node) const {
  return document_ ? NodeId(document_, document_->GetLastChild(node.node), false) : invalidNodeId;
}

NodeId Document::getSibling(NodeId node) const {
  return document_ ? NodeId::Of(document_, document_->GetSibling(node.node)) : invalidNodeId;
}

NodeId Document::getParent(NodeId node) const {
  return document_ ? NodeId::Of(document_, document_->GetParent(node.node)) : invalidNodeId;
}

bool Document::hasChildNodes(NodeId node) const {
  return document_ && document_->HasChildNodes(node.node);
}

// The result is -1 both without a document and for a NodeId without a node. Otherwise the number
// from the core is returned unchanged.
int32_t Document::getNodeType(NodeId node) const {
  return document_ && node.node ? document_->GetNodeType(node.node) : -1;
}

String Document::getNodeName(NodeId node) const {
  return document_ ? document_->GetNodeName(node.node) : String();
}

String Document::getText(NodeId node) const {
  return document_ ? document_->GetText(node.node) : String();
}

String Document::getSkippedText(NodeId node) const {
  return document_ ? document_->GetSkippedText(node.node) : String();
}

int32_t Document::getEntityType(NodeId node) const {
  return document_ ? document_->GetEntityType(node.node) : 0;
}

String Document::getEntity(NodeId node) const {
  return document_ ? document_->GetEntity(node.node) : String();
}

bool Document::hasAttributes(NodeId node) const {
  return document_ && document_->HasAttributes(node.node);
}

NodeId Document::getFirstAttr(NodeId node) const {
  return document_ ? NodeId::Of(document_, document_->GetFirstAttr(node.node)) : invalidNodeId;
}

NodeId Document::getNextAttr(NodeId attr) const {
  return document_ ? NodeId::Of(document_, document_->GetNextAttr(attr.node)) : invalidNodeId;
}

String Document::getAttrName(NodeId attr) const {
  return document_ ? document_->GetAttrName(attr.node) : String();
}

String Document::getAttrValue(NodeId attr) const {
  return document_ ? document_->GetAttrValue(attr.node) : String();
}

// A missing document or name also gives an empty String, without asking the core.
String Document::getAttribute(NodeId node, const String* name) const {
  if (!document_ || Missing(name)) return String();
  return document_->GetAttribute(node.node, name->view());
}

int32_t Document::getChildNodes(NodeId node, NodeList* out) const {
  if (!document_) return kNotInitialized;
  if (!out) return kInvalidArgument;
  out->Take(document_, document_->GetChildNodes(node.node));
  // The core returns no code here, so the list itself is asked whether it has been filled. If it
  // hasn't, the result is kTooLarge, whatever the cause.
  return out->isAvailable() ? 0 : kTooLarge;
}

int32_t Document::getAttributes(NodeId node, NodeList* out) const {
  if (!document_) return kNotInitialized;
  if (!out) return kInvalidArgument;
  out->Take(document_, document_->GetAttributes(node.node));
  return out->isAvailable() ? 0 : kTooLarge;
}

int32_t Document::getElementsByTagName(NodeId node, const String* name, NodeList* out) const {
  if (!document_) return kNotInitialized;
  if (!out || Missing(name)) return kInvalidArgument;
  // Take receives this pointer even if the search fails, so it must have a defined value from the
  // start. Unlike in getChildNodes, the result comes from the core's own code.
  zHroNodeList* found = nullptr;
  const zHResult result = document_->GetElementsByTagName2(
      node.node, name->data, static_cast<int32_t>(name->length), &found);
  out->Take(document_, found);
  return zHResultToResultType(result);
}

// Only the name is required. `attributes` and `text` may be null: the core then gets a null list
// and an empty text.
NodeId Document::addElementChild(NodeId parent, const String* name, const AttributeList* attributes,
                                 const String* text) {
  if (!document_ || Missing(name)) return invalidNodeId;
  return NodeId(document_,
                document_->AddElementChild(parent.node, name->view(), Core(attributes), View(text)),
                false);
}

NodeId Document::createElement(const String* name, const AttributeList* attributes,
                               const String* text) {
  if (!document_ || Missing(name)) return invalidNodeId;
  return NodeId(document_, document_->CreateElement(name->view(), Core(attributes), View(text)),
                false);
}

// A null or empty text is refused here, while setText passes both on as an empty text.
NodeId Document::createTextNode(const String* text) {
  if (!document_ || Missing(text)) return invalidNodeId;
  return NodeId(document_, document_->CreateTextNode(text->view()), false);
}

NodeId Document::insertNode(NodeId parent, NodeId reference, NodeId node) {
  if (!document_) return invalidNodeId;
  return NodeId(document_, document_->InsertNode(parent.node, reference.node, node.node), false);
}

// The child comes first and the parent second, the other way round than in insertNode.
NodeId Document::removeChild(NodeId child, NodeId parent) {
  if (!document_) return invalidNodeId;
  return NodeId(document_, document_->RemoveChild(child.node, parent.node), false);
}

// The result 0 says only that there is a document. It tells nothing about what the core did with
// the node.
int32_t Document::recurseDelete(NodeId node) {
  if (!document_) return kNotInitialized;
  document_->RecurseDelete(node.node);
  return 0;
}

int32_t Document::setText(NodeId node, const String* text) {
  if (!document_) return kNotInitialized;
  return zHResultToResultType(document_->SetText(node.node, View(text)));
}

// Unlike in createElement, a missing name isn't refused here. It reaches the core as an empty
// text, and the core's code decides the result.
int32_t Document::setAttribute(NodeId node, const String* name, const String* value) {
  if (!document_) return kNotInitialized;
  return zHResultToResultType(document_->AddAttr(node.node, View(name), View(value)));
}

int32_t Document::setAttributeList(NodeId node, const AttributeList* attributes) {
  if (!document_) return kNotInitialized;
  return zHResultToResultType(document_->SetAttributeList(node.node, Core(attributes)));
}

int32_t Document::removeAttribute(NodeId node, const String* name) {
  if (!document_) return kNotInitialized;
  return zHResultToResultType(document_->RemoveAttribute(node.node, View(name)));
}

// Uses the core function that takes no name. A null name in removeAttribute doesn't lead to this
// one, because it is passed on as an empty name.
int32_t Document::removeAttributes(NodeId node) {
  if (!document_) return kNotInitialized;
  return zHResultToResultType(document_->RemoveAttribute(node.node));
}

NodeId Document::setWritable() {
  return document_ ? NodeId(document_, document_->SetWritable(), false) : invalidNodeId;
}

// `parent` and `reference` are looked up in this document and `sourceNode` in `source`. Both
// documents must be initialized, and the returned node belongs to this one.
NodeId Document::importNode(NodeId parent, NodeId reference, const Document* source,
                            NodeId sourceNode) {
  if (!document_ || !source || !source->document_) return invalidNodeId;
  return NodeId(
      document_,
      document_->ImportNode(parent.node, reference.node, *source->document_, sourceNode.node),
      false);
}

// The code tells which document is missing: kNotInitialized means this one, kInvalidArgument means
// that of `source`.
int32_t Document::importParent(const Document* source, NodeId node) {
  if (!document_) return kNotInitialized;
  if (!source || !source->document_) return kInvalidArgument;
  return zHResultToResultType(document_->ImportParent(*source->document_, node.node));
}

// The XML text stays in text_ until the next serialize, terminate or assignment of another
// document. `*out` is emptied before the writing starts, so after a failure there it doesn't show
// an earlier result.
int32_t Document::serialize(const SerializeParameter* parameter, String* out) {
  if (!document_) return kNotInitialized;
  if (!out) return kInvalidArgument;
  *out = String();
  text_ = zhro::Buffer();
  // Only the lowest bit counts: 1 and 3 ask for the declaration, 0 and 2 don't. A null parameter
  // means no declaration.
  const bool declaration = parameter && (parameter->declaration & 1) != 0;
  // Whatever code the core returns, a failure is reported as kOutOfMemory, and the text written so
  // far is dropped.
  if (zHUtils::zHToXML(*document_, declaration, text_) != 0) {
    text_ = zhro::Buffer();
    return kOutOfMemory;
  }
  *out = String(text_.view());
  return 0;
}

}  // namespace kro::Xml::Dom
