#include "yn_manager/requests/result_getters.h"

#include "base/text.h"

namespace KroYnManager {

int32_t kroYnManagerCoreGetAuthorizationCodeRedirectGetResult(int32_t request_id, int32_t* code,
                                                              uint32_t capacity, char* text) {
  return ReadResult(request_id, code, KRO_YN_MANAGER_CORE_RESULT_GET_AUTHORIZATION_CODE_REDIRECT,
                    KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT, [&](KroYnManagerCoreResult& result) {
                      const Location& location = *result.Find<Location>();
                      if (text == nullptr) return 0;
                      if (capacity <= location.capacity) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
                      const std::string_view whole(location.text.get(), location.capacity);
                      base::CopyTerminated({text, capacity}, base::FieldText(whole));
                      return 0;
                    });
}

}  // namespace KroYnManager
