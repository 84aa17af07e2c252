#include "common_lib/json/allocator.h"

#include "common_lib/json/json_error.h"

namespace kro::Json {

const InitParameter* s_initparam = nullptr;

int32_t Initializer::initialize(const InitParameter* parameter) {
  if (s_initparam) return kAlreadyInitialized;
  if (!parameter || !parameter->allocator) return kNotInitialized;
  parameter_ = *parameter;
  s_initparam = &parameter_;
  return 0;
}

int32_t Initializer::terminate() {
  if (s_initparam != &parameter_) return kNotInitialized;
  s_initparam = nullptr;
  return 0;
}

void* Malloc(uint32_t size) {
  if (!s_initparam) return nullptr;
  void* block = s_initparam->allocator->allocate(size, s_initparam->user_data);
  if (!block) throw -1;
  return block;
}

void Free(void* block) {
  if (!s_initparam) throw -1;
  s_initparam->allocator->deallocate(block, s_initparam->user_data);
}

}  // namespace kro::Json
