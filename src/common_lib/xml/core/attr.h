// The attributes of one tag, in the order in which they are written. The parser core (zHro) gives
// them to its receivers, and documents (dom/doc.h) take them.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/memory.h"

// One attribute. It has its own copies of the name and the value. Both end with a zero byte, which
// the lengths don't count.
class zHroAttr : public zhro::CoreObject {
 public:
  // Allocates memory for a name and a value of usual length. Calling this is optional: the other
  // functions allocate memory when they need it.
  zHResult Initialize();
  // Copies another attribute.
  zHResult Initialize(const zHroAttr& other);
  // Empties the name and the value, but keeps their memory.
  void clear();

  zHResult setName(std::string_view name);
  zHResult appendName(std::string_view more);
  zHResult setValue(std::string_view value);
  zHResult appendValue(std::string_view more);

  std::string_view name() const { return name_.view(); }
  std::string_view value() const { return value_.view(); }
  // Never returns null.
  const char* GetName() const;
  // Never returns null.
  const char* GetValue() const;
  int32_t GetNameLength() const { return static_cast<int32_t>(name_.size()); }
  int32_t GetValueLength() const { return static_cast<int32_t>(value_.size()); }

  zHroAttr* next() const { return next_; }

 private:
  friend class zHroAttrList;
  zhro::Buffer name_;
  zhro::Buffer value_;
  zHroAttr* next_ = nullptr;
};

// A list of attributes. When it is cleared, it keeps up to 16 of them for the next tag, so that it
// needn't allocate memory for each tag of a document.
class zHroAttrList : public zhro::CoreObject {
 public:
  zHroAttrList() = default;
  ~zHroAttrList();
  zHroAttrList(const zHroAttrList&) = delete;
  zHroAttrList& operator=(const zHroAttrList&) = delete;

  // Copies all attributes of another list.
  zHResult Initialize(const zHroAttrList& other);

  int32_t GetLength() const { return length_; }
  zHroAttr* first() const { return first_; }
  // Returns an attribute by its position, or null if there is none.
  zHroAttr* GetAttribute(int32_t index) const;
  // Returns an attribute by its name, or null if there is none.
  zHroAttr* GetAttribute(std::string_view name) const;
  zHroAttr* GetAttribute(const char* name, int32_t length) const {
    return GetAttribute(std::string_view(name, length));
  }

  // Adds an attribute. Returns kInvalidArgument if the name is empty, and kDuplicateAttribute if
  // the list has an attribute with this name.
  zHResult AddAttribute(std::string_view name, std::string_view value);

  // Returns an empty attribute that isn't in the list yet, or null if there is no memory. The
  // parser reads names and values in pieces: it fills this attribute, and then calls addAttribute.
  std::unique_ptr<zHroAttr> getAttrObject();
  // Adds an attribute that getAttrObject has made. Returns false if the list already has an
  // attribute with this name, but adds the new one anyway.
  bool addAttribute(std::unique_ptr<zHroAttr> attribute);

  // Removes all attributes, but keeps some of their memory for the next ones.
  void Clear();
  // Removes all attributes and frees all memory.
  void Destroy();

 private:
  // Keeps a removed attribute for getAttrObject, or deletes it if 16 are kept already.
  void Recycle(zHroAttr* attribute);

  zHroAttr* first_ = nullptr;
  zHroAttr* last_ = nullptr;
  int32_t length_ = 0;
  zHroAttr* recycled_ = nullptr;
  int32_t recycled_count_ = 0;
};
