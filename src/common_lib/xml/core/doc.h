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
#include <string_view>

#include "common_lib/xml/core/memory.h"

class zHroAttrList;
class zHroNodeList;

namespace kro::Xml::Dom {
class Document;
}

// A node of one document: its offset in the compact form, its address in the writable one. 0 is no
// node.
using zHroNode = uintptr_t;

// What GetNodeType answers.
enum zHroNodeType : int32_t {
  kDocumentNode = 0,
  kAttributeNode = 1,
  kEntityNode = 2,
  kCompactElement = 4,
  kWritableElement = 5,
  kCDataNode = 7,
  kTextNode = 8,
  kDoctypeNode = 15,
  kInstructionNode = 23,
  kCommentNode = 31,
};

class zHroDoc : public zhro::CoreObject {
 public:
  zHroDoc();
  ~zHroDoc();  // as Destroy
  zHroDoc(const zHroDoc&) = delete;
  zHroDoc& operator=(const zHroDoc&) = delete;

  zHResult Initialize(bool writable);  // an empty document; `true` for one to be built with the
                                       // editing operations
  zHResult init();                     // an empty compact document for the loader
  zHResult Destroy();

  // The outcome of the last operation that reports through it.
  zHResult status() const;
  void reset_status();
  bool is_read_only() const;
  kro::Xml::Dom::Document* owner() const;
  void set_owner(kro::Xml::Dom::Document* owner);

  // Reading. A null or unsuitable node gives 0, null or false.
  zHroNode GetDocRoot() const;
  zHroNode GetRoot() const;  // the root element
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

  // Building the compact form, front to back, for the loader.
  static constexpr int32_t kNoEntry = -1;
  zHroNode addElement(zHroNode parent, std::string_view name, const zHroAttrList& attributes);
  zHResult updateAttribute();
  // The text's entry, for appendText; kNoEntry on failure.
  int32_t addTextNode(zHroNode parent, std::string_view text);
  zHResult appendText(int32_t entry, std::string_view text);  // only to the last entry
  int32_t addSkippedNode(zHroNode parent, std::string_view text, int32_t type, int32_t entity_kind);
  int32_t addSkippedNode(std::string_view text, int32_t type);  // before the root element

  // Editing the writable form. Nodes are 0 on failure, with the reason in status().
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
  void RecurseDelete(zHroNode node);

  // Conversion and import.
  zHroNode SetWritable();
  zHroNode ImportNode(zHroNode parent, zHroNode reference, zHroDoc& source, zHroNode source_node);
  zHResult ImportParent(zHroDoc& source, zHroNode node);
};
