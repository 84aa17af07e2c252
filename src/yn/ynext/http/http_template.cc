#include "yn/ynext/http/http_template.h"

#include <utility>

#include "yn/ynext/panic.h"

namespace kro::yn {

int32_t HttpTemplate::Init(int32_t http_context, const char* user_agent, int32_t version,
                           bool proxy_from_system) {
  KRO_YN_ASSERT(!IsInit());
  const int32_t id = kroHttpCreateTemplate(http_context, user_agent, version, proxy_from_system);
  if (id < 0) return id;
  id_ = id;
  return 0;
}

int32_t HttpTemplate::Destroy() {
  if (IsInit()) kroHttpDeleteTemplate(std::exchange(id_, 0));
  return 0;
}

int32_t HttpTemplate::SetAuthInfoCallback(KroHttpAuthInfoCallback callback, void* argument) {
  return kroHttpSetAuthInfoCallback(id_, callback, argument);
}

}  // namespace kro::yn
