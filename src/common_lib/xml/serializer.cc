#include "common_lib/xml/serializer.h"

#include <initializer_list>

#include "common_lib/xml/dom/array.h"

namespace zHUtils {
namespace {

std::string_view View(const char* text) { return text ? text : std::string_view(); }

class Writer {
 public:
  Writer(const zHroDoc& document, zhro::Buffer& text) : document_(document), text_(text) {}

  // Writes `node` and its later siblings with everything below them. Returns false if there is no
  // memory.
  bool Write(zHroNode node) {
    while (node && ok_) {
      Begin(node);
      if (const zHroNode child = document_.GetChild(node)) {
        ok_ = ok_ && open_.Append(node);
        node = child;
        continue;
      }
      End(node);
      zHroNode next = document_.GetSibling(node);
      while (!next && !open_.empty()) {
        node = open_.back();
        open_.RemoveLast();
        End(node);
        next = document_.GetSibling(node);
      }
      node = next;
    }
    return ok_;
  }

 private:
  void Begin(zHroNode node) {
    switch (document_.GetNodeType(node)) {
      case kCompactElement:
      case kWritableElement:
        BeginElement(node);
        break;
      case kTextNode:
        PutContent("", document_.GetText(node), "");
        break;
      case kEntityNode:
        PutEntity(node);
        break;
      // The document has the texts of these nodes with the characters that end them, except for
      // "]]>".
      case kCommentNode:
        PutContent("<!--", document_.GetSkippedText(node), "");
        break;
      case kInstructionNode:
        PutContent("<?", document_.GetSkippedText(node), "");
        break;
      case kDoctypeNode:
        PutContent("<!DOCTYPE", document_.GetSkippedText(node), "");
        break;
      case kCDataNode:
        PutContent("<![CDATA[", document_.GetSkippedText(node), "]]>");
        break;
    }
  }

  void BeginElement(zHroNode node) {
    Put({tag_open_ ? "><" : "<", View(document_.GetNodeName(node))});
    for (zHroNode attr = document_.GetFirstAttr(node); attr; attr = document_.GetNextAttr(attr)) {
      Put({" ", View(document_.GetAttrName(attr)), "=\"", View(document_.GetAttrValue(attr)),
           "\""});
    }
    tag_open_ = true;
  }

  void End(zHroNode node) {
    if (!zhro::IsElement(document_.GetNodeType(node))) return;
    if (tag_open_) {
      Put({"/>"});
    } else {
      Put({"</", View(document_.GetNodeName(node)), ">"});
    }
    tag_open_ = false;
  }

  void PutEntity(zHroNode node) {
    static constexpr const char* kBuiltIn[] = {"&", "\"", "<", ">", "'"};
    const int32_t kind = document_.GetEntityType(node);
    if (kind >= 0 && kind < static_cast<int32_t>(std::size(kBuiltIn))) {
      PutContent("", kBuiltIn[kind], "");
    } else if (kind == kNamedEntity) {
      PutContent("&", document_.GetEntity(node), ";");
    } else {
      PutContent("", document_.GetEntity(node), "");
    }
  }

  // Writes a part of an element's content. If the ">" of the element's start tag is still missing,
  // writes that first.
  void PutContent(std::string_view before, const char* content, std::string_view after) {
    if (!content) return;
    Put({tag_open_ ? ">" : "", before, content, after});
    tag_open_ = false;
  }

  void Put(std::initializer_list<std::string_view> pieces) {
    for (std::string_view piece : pieces) ok_ = ok_ && text_.Append(piece);
  }

  const zHroDoc& document_;
  zhro::Buffer& text_;
  zhro::Array<zHroNode> open_;  // the nodes above the current one
  bool tag_open_ = false;       // the last start tag has no ">" yet
  bool ok_ = true;
};

}  // namespace

zHResult zHToXML(const zHroDoc& document, bool declaration, zhro::Buffer& text) {
  // An estimate that is enough for most small documents. It can be too small because the document
  // stores each name only once, but the text has it in every tag.
  constexpr size_t kForMarkup = 512;
  const size_t estimate = kForMarkup + document.GetStructSize() + document.GetCharTableSize() +
                          document.GetElementTableSize() + document.GetAttributeTableSize();
  const bool written = text.Reserve(text.size() + estimate) &&
                       (!declaration || text.Append(xmlDeclStr)) &&
                       Writer(document, text).Write(document.GetRoot());
  if (!written) return zhro::kNoMemory;
  text.data()[text.size()] = '\0';
  return 0;
}

}  // namespace zHUtils
