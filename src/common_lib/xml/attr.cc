/*
 * Keeps a private zHroAttr whose presence is the state: without one, the getters return empty
 * strings and the setters fail. The core object does the work, and zHResultToResultType translates
 * its results.
 */
#include "common_lib/xml/attr.h"

#include "common_lib/xml/result.h"

namespace kro::Xml {

Attr& Attr::operator=(const Attr& other) {
  // Copy frees the old attribute before it reads the other one, so self-assignment would read
  // freed memory.
  if (this != &other) Copy(other.attr_.get());
  return *this;
}

void Attr::Copy(const zHroAttr* other) {
  attr_.reset(other ? new (std::nothrow) zHroAttr : nullptr);
  // A half-made copy is dropped, so a copy has both name and value or isn't available.
  if (attr_ && attr_->Initialize(*other) != 0) attr_.reset();
}

int32_t Attr::initialize(const Initializer* initializer) {
  if (attr_) return kAlreadyInitialized;
  if (!initializer || !initializer->isInitialized()) return kNotInitialized;
  attr_.reset(new (std::nothrow) zHroAttr);
  if (!attr_) return kOutOfMemory;
  const zHResult result = attr_->Initialize();
  if (result != 0) attr_.reset();
  return zHResultToResultType(result);
}

int32_t Attr::terminate() {
  if (!attr_) return kNotInitialized;
  attr_.reset();
  return 0;
}

String Attr::getName() const { return attr_ ? String(attr_->name()) : String(); }

String Attr::getValue() const { return attr_ ? String(attr_->value()) : String(); }

int32_t Attr::setName(const String* name) {
  if (!name || name->empty()) return kInvalidArgument;
  if (!attr_) return kNotInitialized;
  return zHResultToResultType(attr_->setName(name->view()));
}

int32_t Attr::setValue(const String* value) {
  if (!value || value->empty()) return kInvalidArgument;
  if (!attr_) return kNotInitialized;
  return zHResultToResultType(attr_->setValue(value->view()));
}

}  // namespace kro::Xml
