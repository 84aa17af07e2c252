// One XML document in memory.
//
// The loader builds the compact form, a byte stream of short node records that is read-only
// afterwards. Documents that the program builds itself have the writable form, records linked by
// pointers. Every reading operation serves both.
//
// A document belongs to one thread at a time. Texts are zero-terminated strings inside the
// document's tables; they stay valid until the document changes. An operation that takes a text
// accepts one of these too.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/core/result.h"
#include "common_lib/xml/dom/compact_tree.h"
#include "common_lib/xml/dom/name_table.h"
#include "common_lib/xml/dom/node.h"
#include "common_lib/xml/dom/text_table.h"
#include "common_lib/xml/dom/writable_node.h"

class zHroAttrList;
class zHroNodeList;

namespace kro::Xml::Dom {
class Document;
}

class zHroDoc : public zhro::CoreObject {
 public:
  zHroDoc() = default;
  ~zHroDoc() { Destroy(); }
  zHroDoc(const zHroDoc&) = delete;
  zHroDoc& operator=(const zHroDoc&) = delete;

  // An empty document: for the editing operations with `true`, else for init.
  zHResult Initialize(bool writable);
  zHResult init();  // an empty compact document, for the loader
  zHResult Destroy();

  // The outcome of the last operation that reports through it.
  zHResult status() const { return status_; }
  void reset_status() { status_ = 0; }
  zHResult reportError(zHResult code) { return status_ = code; }
  bool is_read_only() const { return read_only_; }
  kro::Xml::Dom::Document* owner() const { return owner_; }
  void set_owner(kro::Xml::Dom::Document* owner) { owner_ = owner; }

  // Reading. A null or unsuitable node gives 0, null or false.
  zHroNode GetDocRoot() const;
  zHroNode GetRoot() const;  // the root element; in the compact form, where it will be
  zHroNode GetChild(zHroNode node) const;
  zHroNode GetSibling(zHroNode node) const;
  zHroNode GetLastChild(zHroNode node) const;
  zHroNode GetParent(zHroNode node);
  bool HasChildNodes(zHroNode node) const;
  int32_t GetNodeType(zHroNode node) const;
  const char* GetNodeName(zHroNode node) const;
  const char* GetText(zHroNode node) const;
  const char* GetSkippedText(zHroNode node) const;
  int32_t GetEntityType(zHroNode node) const;
  const char* GetEntity(zHroNode node) const;
  zHroNode GetXMLMeta() const;  // the first declaration before the root element
  bool HasAttributes(zHroNode node) const;
  zHroNode GetFirstAttr(zHroNode node) const;
  zHroNode GetNextAttr(zHroNode attr) const;
  const char* GetAttrName(zHroNode attr) const;
  const char* GetAttrValue(zHroNode attr) const;
  const char* GetAttribute(zHroNode node, std::string_view name) const;

  // Lists of nodes, owned by the caller; null only without memory.
  zHroNodeList* GetChildNodes(zHroNode node);
  zHroNodeList* GetAttributes(zHroNode node);
  zHroNodeList* GetElementsByTagName(zHroNode node, const char* name);
  zHResult GetElementsByTagName2(zHroNode node, const char* name, int32_t length,
                                 zHroNodeList** list);

  // Bytes in use: what the text of the document is likely to need.
  uint32_t GetStructSize() const;
  uint32_t GetCharTableSize() const;
  uint32_t GetElementTableSize() const;
  uint32_t GetAttributeTableSize() const;

  // Building the compact form, front to back, for the loader. An element can take children until
  // something comes after it.
  static constexpr int32_t kNoEntry = -1;
  zHroNode addElement(zHroNode parent, std::string_view name, const zHroAttrList& attributes);
  zHResult updateAttribute();  // at the end of each element
  // The text's entry, for appendText; kNoEntry on failure.
  int32_t addTextNode(zHroNode parent, std::string_view text);
  zHResult appendText(int32_t entry, std::string_view text);  // only to the last entry
  int32_t addSkippedNode(zHroNode parent, std::string_view text, int32_t type, int32_t entity_kind);
  int32_t addSkippedNode(std::string_view text, int32_t type);  // outside the root element

  // Editing the writable form. Nodes are 0 on failure, with the reason in status(). A node that was
  // created or removed belongs to the caller until it is inserted or deleted.
  zHroNode CreateElement(std::string_view name, const zHroAttrList* attributes,
                         std::string_view text);
  zHroNode AddElementChild(zHroNode parent, std::string_view name, const zHroAttrList* attributes,
                           std::string_view text);
  zHroNode CreateTextNode(std::string_view text);
  zHResult SetText(zHroNode node, std::string_view text);
  zHResult SetAttrValue(zHroNode node, std::string_view name, std::string_view value);
  zHResult AddAttr(zHroNode node, std::string_view name, std::string_view value);
  zHResult RemoveAttribute(zHroNode node, std::string_view name);
  zHResult RemoveAttribute(zHroNode node);
  zHResult SetAttributeList(zHroNode node, const zHroAttrList* attributes);
  zHroNode InsertNode(zHroNode parent, zHroNode reference, zHroNode node);  // after `reference`
  zHroNode RemoveChild(zHroNode child, zHroNode parent);
  void RecurseDelete(zHroNode node);  // with everything below it

  // Conversion and import.
  zHroNode SetWritable();
  zHroNode ImportNode(zHroNode parent, zHroNode reference, zHroDoc& source, zHroNode source_node);
  zHResult ImportParent(zHroDoc& source, zHroNode node);

  // The compact form as it lies in memory; empty for the writable one.
  std::string_view structure() const { return compact_.bytes(); }

 private:
  friend class zHroMetaNode;

  zHroNode reportErrorNull(zHResult code) {
    status_ = code;
    return 0;
  }

  zHResult InitializeTables();
  bool IsCompact() const { return !compact_.bytes().empty(); }

  zHroNodeList* ListOf(zHroNode first, zHroNode (zHroDoc::*next)(zHroNode) const) const;
  zHroNodeList* FindElements(zHroNode top, std::string_view name) const;
  // Document order: the node after `node`, and the one after its whole subtree.
  zHroNode Next(zHroNode node) const;
  zHroNode After(zHroNode node) const;

  uint8_t TypeByte(zHroNode node) const;
  uint32_t Value(zHroNode node) const;
  const char* TextOf(zHroNode node) const { return texts_.text(Value(node)).data(); }
  const char* AttributeAt(zHroNode attr) const;  // null when it is none
  zHroNode FindAttribute(zHroNode node, std::string_view name) const;

  // Makes sure that `text` survives changes of the tables: one that lies there moves to `copy`.
  [[nodiscard]] bool Hold(std::string_view& text, zhro::Buffer& copy) const;
  // These store what is new and give its index or offset. Negative or false on failure, with the
  // reason in status(). Names of attributes are cut at `longest_name`.
  int32_t ElementName(std::string_view name);
  int32_t AttributeName(std::string_view name);
  int32_t StoreText(std::string_view text);
  bool StoreAttributes(const zHroAttrList& attributes, size_t longest_name, zhro::Buffer& entries);

  // In the compact form.
  zHroNode AddNode(zHroNode parent, uint8_t type_byte, uint32_t value,
                   zhro::Buffer attributes = {});

  // In the writable form. Null and false on failure, with the reason in status().
  bool BeginEdit(bool arguments_given);
  std::unique_ptr<zHroNODE> NewNode(uint8_t type_byte, int32_t value);  // null for a negative value
  bool SetAttributes(zHroNODE& element, const zHroAttrList& attributes, size_t longest_name);

  // Copies from another document. The copy's top node becomes the last child of `parent`, or stays
  // detached.
  zHroNode CopyNode(zHroNode parent, const zHroDoc& source, zHroNode node);
  zHroNode CopyTree(zHroNode parent, const zHroDoc& source, zHroNode top);
  zHroNODE* CopyApart(const zHroDoc& source, zHroNode top);
  zHResult ImportCompactParent(const zHroDoc& source);
  void TakeContent(zHroDoc& other);

  zHResult status_ = 0;
  bool read_only_ = true;
  kro::Xml::Dom::Document* owner_ = nullptr;

  zHroNameTable element_names_;
  zHroNameTable attribute_names_;
  zhro::TextTable texts_;
  zhro::CompactTree compact_;
  std::unique_ptr<zHroNODE> root_holder_;  // the writable form's document node
};

// A declaration before the root element.
class zHroMetaNode {
 public:
  zHroMetaNode(const zHroDoc& document, zHroNode node) : document_(document), node_(node) {}
  int32_t GetNodeType() const { return document_.GetNodeType(node_); }
  zHroNode GetNextNode() const;  // 0 behind the last

 private:
  const zHroDoc& document_;
  zHroNode node_;
};
