// An object that owns a template of the HTTP library (http/client/http.h). Arguments and result
// codes are those of that library.
#pragma once

#include <cstdint>

#include "http/client/http.h"
#include "yn/ynext/memory/object.h"

namespace kro::yn {

class HttpTemplate : public Object {
 public:
  HttpTemplate() = default;
  ~HttpTemplate() override { Destroy(); }
  HttpTemplate(const HttpTemplate&) = delete;
  HttpTemplate& operator=(const HttpTemplate&) = delete;

  // Creates the template. Ends the process if the object already has one.
  int32_t Init(int32_t http_context, const char* user_agent, int32_t version,
               bool proxy_from_system);
  int32_t Destroy();
  bool IsInit() const { return id_ != 0; }
  int32_t GetId() const { return id_; }

  int32_t SetAuthInfoCallback(KroHttpAuthInfoCallback callback, void* argument);

 private:
  int32_t id_ = 0;
};

}  // namespace kro::yn
