#include "common_lib/xml/dom/doc.h"

#include <functional>
#include <new>
#include <utility>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/dom/attribute_entry.h"

zHResult zHroDoc::Initialize(bool writable) {
  Destroy();
  if (!writable) return 0;
  root_holder_.reset(new (std::nothrow) zHroNODE(kDocumentNode, 0));
  if (!root_holder_) return reportError(zhro::kNoMemory);
  read_only_ = false;
  return InitializeTables();
}

zHResult zHroDoc::init() {
  Destroy();
  if (!compact_.Initialize()) return reportError(zhro::kNoMemory);
  return InitializeTables();
}

zHResult zHroDoc::InitializeTables() {
  if (element_names_.Initialize() && attribute_names_.Initialize() && texts_.Initialize()) return 0;
  Destroy();
  return reportError(zhro::kNoMemory);
}

zHResult zHroDoc::Destroy() {
  if (root_holder_) zhro::DeleteNodes(root_holder_->first_child);
  root_holder_ = nullptr;
  compact_ = {};
  element_names_ = {};
  attribute_names_ = {};
  texts_ = {};
  read_only_ = true;
  status_ = 0;
  return 0;
}

bool zHroDoc::Hold(std::string_view& text, zhro::Buffer& copy) const {
  const auto holds = [&](std::string_view table) {
    return std::less_equal()(table.data(), text.data()) &&
           std::less()(text.data(), table.data() + table.size());
  };
  if (!holds(texts_.bytes()) && !holds(element_names_.bytes()) &&
      !holds(attribute_names_.bytes())) {
    return true;
  }
  if (!copy.Append(text)) return false;
  text = copy.view();
  return true;
}

int32_t zHroDoc::ElementName(std::string_view name) {
  constexpr size_t kLongestName = 1024;
  constexpr int32_t kLargestIndex = 0xFFFE;
  if (name.size() > kLongestName) {
    reportError(zhro::kTooLarge);
    name = name.substr(0, kLongestName);
  }
  const int32_t index = element_names_.lookNins(name);
  if (index < 0) return reportError(zhro::kNoMemory);
  return index <= kLargestIndex ? index : reportError(zhro::kElementNamesFull);
}

int32_t zHroDoc::AttributeName(std::string_view name) {
  constexpr int32_t kLargestIndex = 0xFFFE;
  const int32_t index = attribute_names_.lookNins(name);
  if (index < 0) return reportError(zhro::kNoMemory);
  // In the compact form the index may be as large as the table allows.
  return read_only_ || index <= kLargestIndex ? index : reportError(zhro::kAttributeNamesFull);
}

int32_t zHroDoc::StoreText(std::string_view text) {
  zhro::Buffer copy;
  if (!Hold(text, copy)) return reportError(zhro::kNoMemory);
  uint32_t entry = 0;
  const zHResult result = texts_.Add(text, entry);
  return result == 0 ? static_cast<int32_t>(entry) : reportError(result);
}

bool zHroDoc::StoreAttributes(const zHroAttrList& attributes, size_t longest_name,
                              zhro::Buffer& entries) {
  constexpr int32_t kMostAttributes = 128;
  constexpr size_t kLongestName = 128;
  if (attributes.GetLength() > kMostAttributes) {
    reportError(zhro::kTooManyAttributes);
    return false;
  }
  for (const zHroAttr* attr = attributes.first(); attr; attr = attr->next()) {
    if (attr->name().size() > kLongestName && !read_only_) reportError(zhro::kTooLarge);
    const int32_t name = AttributeName(attr->name().substr(0, longest_name));
    const int32_t value = name < 0 ? -1 : StoreText(attr->value());
    if (value < 0) return false;
    // Only in the compact form does the first entry say how many follow.
    const int32_t count = read_only_ && attr == attributes.first() ? attributes.GetLength() : 1;
    const zhro::AttributeBytes entry(static_cast<uint32_t>(name), static_cast<uint32_t>(value),
                                     count);
    if (!entries.Append(entry.view())) {
      reportError(zhro::kNoMemory);
      return false;
    }
  }
  return true;
}
