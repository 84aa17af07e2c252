#include "yn_manager/bearer/access_token.h"

#include <algorithm>

#include "base/scope_exit.h"
#include "yn_manager/bearer/manager_scope.h"
#include "yn_manager/service/yn_manager_int.h"

namespace kro::yn {

int32_t YnAccessToken::GetAccessToken(Handle* handle, const YnOnlineId& user,
                                      YnAccessToken* token) {
  const int32_t request = kroYnManagerIntCreateRequest();
  if (request < 0) return request;
  // Runs after the scope has ended. Otherwise a late cancellation could abort the id's next owner.
  base::ScopeExit delete_request([&] { kroYnManagerIntDeleteRequest(request); });
  YnManagerCancelableScope scope(request);
  int32_t result = scope.Begin(handle);
  if (result < 0) return result;
  KroYnIdToken dropped;
  result = scope.End(kroYnManagerIntGetHulToken(request, &user.Get(), &token->token_, &dropped));
  return std::min(result, 0);
}

bool YnAccessToken::IsEmpty() const {
  return token_.expires == 0 && std::ranges::all_of(token_.text, [](char c) { return c == '\0'; });
}

void DropTokenIfRefused(const char* token, int32_t http_status) {
  constexpr int32_t kUnauthorized = 401;
  constexpr int32_t kForbidden = 403;
  if (http_status == kUnauthorized || http_status == kForbidden) {
    kroYnManagerIntReportHulToken(token, KRO_YN_MANAGER_TOKEN_REFUSED);
  }
}

}  // namespace kro::yn
