/*
 * Holds attributes in a singly linked list, in the order they were added, and finds them by
 * walking it. A second chain, recycled_, keeps cleared attributes for reuse. AddAttribute takes
 * one from there or makes a new one, fills it and appends it; Clear moves attributes back. The
 * list owns the attributes in both chains.
 */
#include "common_lib/xml/core/attr.h"

#include <new>
#include <utility>

namespace {

constexpr size_t kFirstCapacity = 128;
constexpr int32_t kMostRecycled = 16;

zHResult AppendTerminated(zhro::Buffer& text, std::string_view more) {
  if (!text.Append(more)) return zhro::kNoMemory;
  // The terminator lies past size(), so the next append overwrites it. The buffer must have room
  // for this extra byte.
  text.data()[text.size()] = '\0';
  return 0;
}

// An empty buffer may lack a terminator, because clear() writes none.
const char* Terminated(const zhro::Buffer& text) { return text.size() > 0 ? text.data() : ""; }

}  // namespace

zHResult zHroAttr::Initialize() {
  return name_.Reserve(kFirstCapacity) && value_.Reserve(kFirstCapacity) ? 0 : zhro::kNoMemory;
}

zHResult zHroAttr::Initialize(const zHroAttr& other) {
  if (zHResult result = setName(other.name()); result != 0) return result;
  return setValue(other.value());
}

void zHroAttr::clear() {
  name_.Clear();
  value_.Clear();
}

zHResult zHroAttr::setName(std::string_view name) {
  name_.Clear();
  return appendName(name);
}

zHResult zHroAttr::appendName(std::string_view more) { return AppendTerminated(name_, more); }

zHResult zHroAttr::setValue(std::string_view value) {
  value_.Clear();
  return appendValue(value);
}

zHResult zHroAttr::appendValue(std::string_view more) { return AppendTerminated(value_, more); }

const char* zHroAttr::GetName() const { return Terminated(name_); }
const char* zHroAttr::GetValue() const { return Terminated(value_); }

zHroAttrList::~zHroAttrList() { Destroy(); }

zHResult zHroAttrList::Initialize(const zHroAttrList& other) {
  Clear();
  for (const zHroAttr* attr = other.first(); attr; attr = attr->next()) {
    if (zHResult result = AddAttribute(attr->name(), attr->value()); result != 0) return result;
  }
  return 0;
}

zHroAttr* zHroAttrList::GetAttribute(int32_t index) const {
  if (index < 0) return nullptr;
  zHroAttr* attr = first_;
  while (attr && index-- > 0) attr = attr->next_;
  return attr;
}

zHroAttr* zHroAttrList::GetAttribute(std::string_view name) const {
  zHroAttr* attr = first_;
  while (attr && attr->name() != name) attr = attr->next_;
  return attr;
}

zHResult zHroAttrList::AddAttribute(std::string_view name, std::string_view value) {
  if (name.empty()) return zhro::kInvalidArgument;
  if (GetAttribute(name)) return zhro::kDuplicateAttribute;
  std::unique_ptr<zHroAttr> attr = getAttrObject();
  if (!attr || attr->setName(name) != 0 || attr->setValue(value) != 0) return zhro::kNoMemory;
  addAttribute(std::move(attr));
  return 0;
}

std::unique_ptr<zHroAttr> zHroAttrList::getAttrObject() {
  if (!recycled_) return std::unique_ptr<zHroAttr>(new (std::nothrow) zHroAttr);
  --recycled_count_;
  // With two recycled, the first is returned and the second becomes the head. The link of the
  // returned one must be null, because it will be the end of the list.
  return std::unique_ptr<zHroAttr>(
      std::exchange(recycled_, std::exchange(recycled_->next_, nullptr)));
}

bool zHroAttrList::addAttribute(std::unique_ptr<zHroAttr> attribute) {
  // This is looked up before the append, or the attribute would find itself. A duplicate is
  // appended all the same.
  const bool is_new = !GetAttribute(attribute->name());
  zHroAttr* added = attribute.release();
  (last_ ? last_->next_ : first_) = added;
  last_ = added;
  ++length_;
  return is_new;
}

void zHroAttrList::Recycle(zHroAttr* attribute) {
  if (recycled_count_ == kMostRecycled) {
    delete attribute;
    return;
  }
  attribute->clear();
  attribute->next_ = std::exchange(recycled_, attribute);
  ++recycled_count_;
}

// The exchange moves first_ on before Recycle overwrites the link. Of 20 attributes, with none
// recycled yet, 16 are kept and 4 deleted.
void zHroAttrList::Clear() {
  while (first_) Recycle(std::exchange(first_, first_->next_));
  last_ = nullptr;
  length_ = 0;
}

void zHroAttrList::Destroy() {
  // Clear adds to the recycled chain, so it must come before the loop that deletes that chain.
  Clear();
  while (recycled_) delete std::exchange(recycled_, recycled_->next_);
  recycled_count_ = 0;
}
