// An XML document in memory. kro::Xml::Dom::Document (document.h) is the public interface to it.
//
// A document has one of two forms. One that was loaded from a text has the compact form, which
// takes little memory but can't be changed (compact_tree.h). One that the program builds itself has
// the writable form (writable_node.h). The functions that read a document work with both forms.
//
// Strings that the functions return end with a zero byte. They are in the document's memory and are
// valid until the document changes. They may be given to a function that changes the document.
//
// Only one thread at a time may use a document.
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

// A function that reads the document returns 0, null or false if there is nothing to return. It
// does the same if the node is 0 or doesn't have the type that the function needs.
//
// A function that builds or changes the document returns a negative code, 0, null or false if it
// fails, and status() says why. A node that was created or removed belongs to the caller until it
// is inserted or deleted.
class zHroDoc : public zhro::CoreObject {
 public:
  zHroDoc() = default;
  ~zHroDoc() { Destroy(); }
  zHroDoc(const zHroDoc&) = delete;
  zHroDoc& operator=(const zHroDoc&) = delete;

  // Makes an empty document in the writable form if `writable` is true. Otherwise only removes the
  // document's content, and `init` must be called next.
  zHResult Initialize(bool writable);
  // Makes an empty document in the compact form, which the loader fills.
  zHResult init();
  // Removes the document's content.
  zHResult Destroy();

  // Returns the code of the last failure. A function that changes the writable form sets it to 0
  // first.
  zHResult status() const { return status_; }
  void reset_status() { status_ = 0; }
  // Sets the status to `code` and returns it.
  zHResult reportError(zHResult code) { return status_ = code; }
  bool is_read_only() const { return read_only_; }
  // Returns the public object whose `initialize` made this document, or null.
  kro::Xml::Dom::Document* owner() const { return owner_; }
  void set_owner(kro::Xml::Dom::Document* owner) { owner_ = owner; }

  // Reading.

  // Returns the node that stands for the document itself. The root element is its child.
  zHroNode GetDocRoot() const;
  // Returns the root element. In the compact form, returns the offset at which it will be if there
  // is none yet.
  zHroNode GetRoot() const;
  // Returns the first child.
  zHroNode GetChild(zHroNode node) const;
  // Returns the next child of the same parent.
  zHroNode GetSibling(zHroNode node) const;
  zHroNode GetLastChild(zHroNode node) const;
  zHroNode GetParent(zHroNode node);
  bool HasChildNodes(zHroNode node) const;
  // Returns a zHroNodeType.
  int32_t GetNodeType(zHroNode node) const;
  // Returns the name of an element, or the text of any other node that has one, except a reference.
  const char* GetNodeName(zHroNode node) const;
  // Returns the text of a text node.
  const char* GetText(zHroNode node) const;
  // Returns the text of a CDATA section, an instruction, a declaration or a comment.
  const char* GetSkippedText(zHroNode node) const;
  // Returns the kind of a reference (zHroEntityType), or a negative code for any other node.
  int32_t GetEntityType(zHroNode node) const;
  // Returns the text of a kNamedEntity or a kCharacterEntity.
  const char* GetEntity(zHroNode node) const;
  // Returns the first instruction or declaration before the root element.
  zHroNode GetXMLMeta() const;
  bool HasAttributes(zHroNode node) const;
  zHroNode GetFirstAttr(zHroNode node) const;
  zHroNode GetNextAttr(zHroNode attr) const;
  const char* GetAttrName(zHroNode attr) const;
  const char* GetAttrValue(zHroNode attr) const;
  const char* GetAttribute(zHroNode node, std::string_view name) const;

  // Returns a list of the children of a node, which the caller must delete. Returns null if there
  // is no memory.
  zHroNodeList* GetChildNodes(zHroNode node);
  // Returns a list of the attributes of an element, which the caller must delete. Returns null if
  // there is no memory.
  zHroNodeList* GetAttributes(zHroNode node);
  // Returns a list of the elements with this name among `node` and everything below it. The caller
  // must delete the list. The name "*" means all elements. Returns null if there is no memory.
  zHroNodeList* GetElementsByTagName(zHroNode node, const char* name);
  // Stores in `*list` what GetElementsByTagName returns for a name of `length` bytes. Returns 0 or
  // a negative code.
  zHResult GetElementsByTagName2(zHroNode node, const char* name, int32_t length,
                                 zHroNodeList** list);

  // Returns how many bytes the nodes take. It is 0 for the writable form. The serializer adds up
  // this size and the next three to estimate how long the document's text will be.
  uint32_t GetStructSize() const;
  // Returns how many bytes the texts and the values of attributes take.
  uint32_t GetCharTableSize() const;
  // Returns how many bytes the names of elements take.
  uint32_t GetElementTableSize() const;
  // Returns how many bytes the names of attributes take.
  uint32_t GetAttributeTableSize() const;

  // Building the compact form, which the loader does in the order of the text.

  // What the functions that add a text return if they fail.
  static constexpr int32_t kNoEntry = -1;
  // Adds an element after the other children of `parent`. It can get children itself until
  // something is added after it.
  zHroNode addElement(zHroNode parent, std::string_view name, const zHroAttrList& attributes);
  // Stores the attributes of the last element. Must be called at the end of each element.
  zHResult updateAttribute();
  // Adds a text and returns its number for appendText.
  int32_t addTextNode(zHroNode parent, std::string_view text);
  // Adds to the text that was added last. `entry` is its number.
  zHResult appendText(int32_t entry, std::string_view text);
  // Adds a node of another type with a text. `entity_kind` is a zHroEntityType if the type is
  // kEntityNode, and isn't used otherwise.
  int32_t addSkippedNode(zHroNode parent, std::string_view text, int32_t type, int32_t entity_kind);
  // Adds an instruction or a declaration that is outside the root element.
  int32_t addSkippedNode(std::string_view text, int32_t type);

  // Changing the writable form.

  // Makes an element that isn't in the tree yet. `attributes` may be null, and `text` empty.
  zHroNode CreateElement(std::string_view name, const zHroAttrList* attributes,
                         std::string_view text);
  // Makes an element as CreateElement does and puts it after the other children of `parent`.
  zHroNode AddElementChild(zHroNode parent, std::string_view name, const zHroAttrList* attributes,
                           std::string_view text);
  // Makes a text node that isn't in the tree yet.
  zHroNode CreateTextNode(std::string_view text);
  // Changes the text of a text node.
  zHResult SetText(zHroNode node, std::string_view text);
  // Changes an attribute of an element, or adds it.
  zHResult SetAttrValue(zHroNode node, std::string_view name, std::string_view value);
  // Does what SetAttrValue does.
  zHResult AddAttr(zHroNode node, std::string_view name, std::string_view value);
  zHResult RemoveAttribute(zHroNode node, std::string_view name);
  // Removes all attributes of an element.
  zHResult RemoveAttribute(zHroNode node);
  // Replaces all attributes of an element.
  zHResult SetAttributeList(zHroNode node, const zHroAttrList* attributes);
  // Puts `node`, which isn't in a tree, directly after the child `reference` of `parent`. If
  // `reference` is 0, `node` becomes the first child.
  zHroNode InsertNode(zHroNode parent, zHroNode reference, zHroNode node);
  // Takes a node out of the tree.
  zHroNode RemoveChild(zHroNode child, zHroNode parent);
  // Deletes a node with everything below it.
  void RecurseDelete(zHroNode node);

  // Turns a compact document into a writable one. Its nodes change, so every zHroNode that the
  // caller has is invalid after that. Returns the node that stands for the document itself.
  zHroNode SetWritable();
  // Copies a node of another document, with everything below it, and puts the copy directly after
  // the child `reference` of `parent`. Returns `parent`. If it fails, returns 0 and doesn't say
  // why.
  zHroNode ImportNode(zHroNode parent, zHroNode reference, zHroDoc& source, zHroNode source_node);
  // Puts a copy of the document `source` around this one: the copy's root element becomes the root,
  // and the old root element is put below it. `source` must have the writable form. `node` must not
  // be 0, but it isn't used.
  zHResult ImportParent(zHroDoc& source, zHroNode node);

  // Returns the bytes of a compact document's nodes (compact_tree.h), or nothing for a writable
  // document.
  std::string_view structure() const { return compact_.bytes(); }

 private:
  friend class zHroMetaNode;

  // Sets the status to `code` and returns 0, which is no node.
  zHroNode reportErrorNull(zHResult code) {
    status_ = code;
    return 0;
  }

  zHResult InitializeTables();
  bool IsCompact() const { return !compact_.bytes().empty(); }

  // Makes a list of `first` and the nodes that follow it, as `next` returns them one by one.
  zHroNodeList* ListOf(zHroNode first, zHroNode (zHroDoc::*next)(zHroNode) const) const;
  // Makes a list of the elements with this name among `top` and everything below it.
  zHroNodeList* FindElements(zHroNode top, std::string_view name) const;
  // Returns the node that comes next in the text, which is the first child if there is one.
  zHroNode Next(zHroNode node) const;
  // Returns the next node in the text that isn't below `node`.
  zHroNode After(zHroNode node) const;

  uint8_t TypeByte(zHroNode node) const;
  // Returns the index of an element's name, or the offset of another node's text.
  uint32_t Value(zHroNode node) const;
  const char* TextOf(zHroNode node) const { return texts_.text(Value(node)).data(); }
  // Returns the entry of an attribute (attribute_entry.h), or null if `attr` isn't an attribute.
  const char* AttributeAt(zHroNode attr) const;
  zHroNode FindAttribute(zHroNode node, std::string_view name) const;

  // Makes sure that the caller's `text` survives a change of the document. If it is in the
  // document's own memory, which the change may move, copies it to `copy` and makes `text` refer to
  // the copy. Returns false if there is no memory.
  [[nodiscard]] bool Hold(std::string_view& text, zhro::Buffer& copy) const;

  // Returns the index of an element's name, which is added to the table if it is new.
  int32_t ElementName(std::string_view name);
  // Returns the index of an attribute's name, which is added to the table if it is new.
  int32_t AttributeName(std::string_view name);
  // Stores a text and returns its offset.
  int32_t StoreText(std::string_view text);
  // Stores the names and values of attributes and appends their entries (attribute_entry.h) to
  // `entries`. Names are cut after `longest_name` bytes.
  bool StoreAttributes(const zHroAttrList& attributes, size_t longest_name, zhro::Buffer& entries);

  // Adds a node to a compact document (CompactTree::Add).
  zHroNode AddNode(zHroNode parent, uint8_t type_byte, uint32_t value,
                   zhro::Buffer attributes = {});

  // Begins a change of a writable document: sets the status to 0 and returns true. Fails if the
  // document is compact or if `arguments_given` is false.
  bool BeginEdit(bool arguments_given);
  // Makes a node for the writable form. `value` is what ElementName or StoreText has returned. If
  // that is negative, returns null.
  std::unique_ptr<zHroNODE> NewNode(uint8_t type_byte, int32_t value);
  // Replaces the attributes of an element in the writable form.
  bool SetAttributes(zHroNODE& element, const zHroAttrList& attributes, size_t longest_name);

  // Copies a node of another document, without its children, and puts the copy after the other
  // children of `parent`. Returns the copy.
  zHroNode CopyNode(zHroNode parent, const zHroDoc& source, zHroNode node);
  // Copies a node of another document, with everything below it, and puts the copy after the other
  // children of `parent`. Returns the copy.
  zHroNode CopyTree(zHroNode parent, const zHroDoc& source, zHroNode top);
  // Copies a node of another document, with everything below it. The copy isn't in the tree.
  zHroNODE* CopyApart(const zHroDoc& source, zHroNode top);
  // Does the work of ImportParent for a compact document.
  zHResult ImportCompactParent(const zHroDoc& source);
  // Exchanges the form and the content of the two documents.
  void TakeContent(zHroDoc& other);

  zHResult status_ = 0;
  bool read_only_ = true;
  kro::Xml::Dom::Document* owner_ = nullptr;

  zHroNameTable element_names_;
  zHroNameTable attribute_names_;
  zhro::TextTable texts_;
  zhro::CompactTree compact_;
  // The node that stands for the document itself in the writable form, and null in the compact one.
  std::unique_ptr<zHroNODE> root_holder_;
};

// An instruction or a declaration before the root element of a compact document.
class zHroMetaNode {
 public:
  zHroMetaNode(const zHroDoc& document, zHroNode node) : document_(document), node_(node) {}
  int32_t GetNodeType() const { return document_.GetNodeType(node_); }
  // Returns the next instruction or declaration, or 0 if this is the last one.
  zHroNode GetNextNode() const;

 private:
  const zHroDoc& document_;
  zHroNode node_;
};
