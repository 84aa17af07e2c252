#include "yn/auth/exchange/answer.h"

#include "base/text.h"
#include "http/client/http.h"
#include "yn/auth/token_client.h"

namespace kro::yn::auth {

int32_t Answer::Begin(int32_t http_request) {
  http_request_ = http_request;
  int32_t result = kroHttpGetStatusCode(http_request, &error.http_status);
  if (result < 0) return result;
  error.is_error = error.http_status < 200 || error.http_status > 207;
  int32_t type;
  uint64_t length;
  result = kroHttpGetResponseContentLength(http_request, &type, &length);
  if (result >= 0 && type == KRO_HTTP_CONTENTLEN_EXIST) length_ = length;
  return result;
}

bool Answer::AcceptRedirect() {
  if (error.http_status != 302) return false;
  error.is_error = 0;
  return true;
}

int32_t Answer::Header(std::string_view name, std::string_view& value) const {
  char* header;
  uint32_t size;
  const int32_t result = kroHttpGetAllResponseHeaders(http_request_, &header, &size);
  if (result < 0) return result;
  std::string_view rest = base::FieldText({header, size});
  const std::optional<std::string_view> found = http::TakeField(rest, name);
  if (!found) return http::kNoSuchField;
  value = *found;
  return 0;
}

bool Answer::NoteRefusal(std::string_view name, std::string_view value) {
  if (name == "error_description") {
    base::CopyTerminated(error.description, value);
  } else if (name == "error_code") {
    error.code = LeadingNumber(value);
    error.is_error = 1;
  } else if (name == "error") {
    error.is_error = 1;
  } else {
    return false;
  }
  error.has_detail = 1;
  return true;
}

int32_t Answer::Finish(bool complete) const {
  if (error.is_error) {
    return kroYnAuthTokenGetNativeError(error.http_status, error.has_detail, error.code);
  }
  return complete ? last_read_ : KRO_YN_AUTH_ERROR_BAD_ANSWER;
}

int32_t Answer::Read(char* buffer, uint32_t size) {
  return kroHttpReadData(http_request_, buffer, size);
}

}  // namespace kro::yn::auth
