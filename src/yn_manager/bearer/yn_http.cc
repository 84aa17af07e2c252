#include "yn_manager/bearer/yn_http.h"

#include <algorithm>

#include "base/byte_writer.h"
#include "base/text.h"
#include "yn/ynext/json/server_error.h"

namespace kro::yn {
namespace {

constexpr uint32_t kLongestRefusal = 4095;

}  // namespace

int32_t YnHttpClient::Init(int32_t http_context) {
  return template_.Init(http_context, nullptr, KRO_HTTP_VERSION_1_1, false);
}

int32_t YnHttpClient::Destroy() {
  template_.Destroy();
  return 0;
}

int32_t YnHttpTrans::SetRequestAccessToken(Handle* handle) {
  char value[sizeof "Bearer " + sizeof(KroYnAccessToken::text)];
  int32_t result = YnAccessToken::GetAccessToken(handle, user_, &token_);
  if (result >= 0) result = BuildAuthorizationHeader(token_, value, sizeof value);
  return result < 0 ? result : SetRequestHeader("Authorization", value);
}

int32_t YnHttpTrans::BuildAuthorizationHeader(const YnAccessToken& token, char* text,
                                              uint32_t size) {
  std::fill_n(text, size, '\0');
  base::ByteWriter out(std::span(text, size == 0 ? 0 : size - 1));
  out.Text("Bearer ", base::FieldText(token.Get().text));
  return out.ok() ? 0 : KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL;
}

int32_t YnHttpTrans::GetResponseStatusCode(Handle* handle, int32_t* status) {
  const int32_t result = HttpTrans::GetResponseStatusCode(handle, status);
  if (result >= 0) DropTokenIfRefused(token_.Get().text, *status);
  return result;
}

int32_t YnHttpTrans::GetResultCode(Handle* handle) {
  int32_t status;
  if (const int32_t result = GetResponseStatusCode(handle, &status); result < 0) return result;
  if (status >= 200 && status <= 299) return 0;

  const Buffer body = AllocateBuffer(GetAllocator(), kLongestRefusal + 1);
  if (body == nullptr) return GetAllocator()->no_memory_error;
  uint32_t size = 0;
  for (uint32_t received = 1; received != 0 && size < kLongestRefusal; size += received) {
    const int32_t result = RecvResponse(handle, &body[size], kLongestRefusal - size, &received);
    if (result < 0) return result;
  }
  body[size] = '\0';
  const int32_t refusal = kroYnServerErrorJsonGetErrorCode(status, body.get(), size);
  return refusal < 0 ? refusal : KRO_YN_EXT_ERROR_UNKNOWN;
}

}  // namespace kro::yn
