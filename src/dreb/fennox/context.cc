#include "dreb/fennox/context.h"

#include "dreb/fennox/fennox_ut.h"

namespace oru {

int32_t OruFennoxPackageContext::ReflectProgress(const OruFennox& engine, uint64_t& installed,
                                                 uint64_t& total) const {
  OruFennoxToDoList to_do;
  engine.GetToDoList(to_do);
  return OruFennoxUT::ReflectProgress(to_do, resolver_, bitmap_, installed, total);
}

uint64_t OruFennoxPackageContext::GetPackageSize() const {
  uint64_t size = 0;
  bitmap_.GetPackageSize(size);
  return size;
}

}  // namespace oru
