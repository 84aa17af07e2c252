// The attributes of one tag, in document order: what the parser hands to `startElement` and what
// the document store takes.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/memory.h"

// Name and value are copies and end with a zero byte, which their lengths don't count.
class zHroAttr : public zhro::CoreObject {
 public:
  // Buffers of the first size. The other operations make them when missing.
  zHResult Initialize();
  zHResult Initialize(const zHroAttr& other);
  void clear();

  zHResult setName(std::string_view name);
  zHResult appendName(std::string_view more);
  zHResult setValue(std::string_view value);
  zHResult appendValue(std::string_view more);

  std::string_view name() const { return name_.view(); }
  std::string_view value() const { return value_.view(); }
  const char* GetName() const;   // never null
  const char* GetValue() const;  // never null
  int32_t GetNameLength() const { return static_cast<int32_t>(name_.size()); }
  int32_t GetValueLength() const { return static_cast<int32_t>(value_.size()); }

  zHroAttr* next() const { return next_; }

 private:
  friend class zHroAttrList;
  zhro::Buffer name_;
  zhro::Buffer value_;
  zHroAttr* next_ = nullptr;
};

// Owns its attributes; up to 16 removed ones are kept for reuse. No two have the same name.
class zHroAttrList : public zhro::CoreObject {
 public:
  zHroAttrList() = default;
  ~zHroAttrList();
  zHroAttrList(const zHroAttrList&) = delete;
  zHroAttrList& operator=(const zHroAttrList&) = delete;

  zHResult Initialize(const zHroAttrList& other);  // copies every attribute

  int32_t GetLength() const { return length_; }
  zHroAttr* first() const { return first_; }
  zHroAttr* GetAttribute(int32_t index) const;  // null beyond the end
  zHroAttr* GetAttribute(std::string_view name) const;
  zHroAttr* GetAttribute(const char* name, int32_t length) const {
    return GetAttribute(std::string_view(name, length));
  }

  // kInvalidArgument for an empty name, kDuplicateAttribute for one that is there.
  zHResult AddAttribute(std::string_view name, std::string_view value);

  // For the parser, which fills an attribute in pieces before it adds it: a cleared one, or null
  // without memory.
  std::unique_ptr<zHroAttr> getAttrObject();
  // False when the name is there already. The attribute is added all the same.
  bool addAttribute(std::unique_ptr<zHroAttr> attribute);

  void Clear();
  void Destroy();

 private:
  void Recycle(zHroAttr* attribute);

  zHroAttr* first_ = nullptr;
  zHroAttr* last_ = nullptr;
  int32_t length_ = 0;
  zHroAttr* recycled_ = nullptr;
  int32_t recycled_count_ = 0;
};
