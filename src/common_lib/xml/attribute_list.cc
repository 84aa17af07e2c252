/*
 * Passes calls on to a core list through list_, which points to the list in own_ or to one that
 * the parser owns. If list_ is null, reading finds nothing and adding fails.
 */
#include "common_lib/xml/attribute_list.h"

#include "common_lib/xml/result.h"

namespace kro::Xml {
namespace {

constexpr size_t kLongestName = 128;

}  // namespace

AttributeList::AttributeList(const AttributeList& other) {
  if (!other.list_) return;
  own_.reset(new (std::nothrow) zHroAttrList);
  // A partly copied list is discarded.
  if (own_ && own_->Initialize(*other.list_) != 0) own_.reset();
  list_ = own_.get();
}

int32_t AttributeList::initialize(const Initializer* initializer) {
  if (list_) return kAlreadyInitialized;
  if (!initializer || !initializer->isInitialized()) return kOutOfMemory;
  own_.reset(new (std::nothrow) zHroAttrList);
  list_ = own_.get();
  return list_ ? 0 : kOutOfMemory;
}

int32_t AttributeList::terminate() {
  // This frees only a list of our own; a parser's list is just let go.
  own_.reset();
  list_ = nullptr;
  return 0;
}

uint32_t AttributeList::getLength() const {
  return list_ ? static_cast<uint32_t>(list_->GetLength()) : 0;
}

Attr AttributeList::getAttribute(const String* name) const {
  if (!list_ || !name || name->empty()) return Attr();
  const zHroAttr* attr = list_->GetAttribute(name->view());
  return attr ? Attr(*attr) : Attr();
}

Attr AttributeList::getAttribute(uint32_t index) const {
  // Without a list the length is 0, so this check also keeps a null list_ from being used below.
  if (index >= getLength()) return Attr();
  return Attr(*list_->GetAttribute(static_cast<int32_t>(index)));
}

int32_t AttributeList::addAttribute(const String* name, const String* value) {
  if (!list_) return kNotInitialized;
  if (!name || name->empty() || !value || value->empty()) return kInvalidArgument;
  // Names that agree in their first 128 bytes count as duplicates.
  return zHResultToResultType(
      list_->AddAttribute(name->view().substr(0, kLongestName), value->view()));
}

void AttributeList::clear() {
  if (list_) list_->Clear();
}

}  // namespace kro::Xml
