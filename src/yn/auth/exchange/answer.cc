#include "yn/auth/exchange/answer.h"

#include "base/text.h"
#include "yn/auth/token_client.h"

namespace kro::yn::auth {

int32_t Answer::Begin() {
  int32_t result = exchange_.GetStatus(&error.http_status);
  if (result < 0) return result;
  error.is_error = error.http_status < 200 || error.http_status > 207;
  int32_t type;
  uint64_t length;
  result = kroHttpGetResponseContentLength(exchange_.id(), &type, &length);
  has_length_ = result >= 0 && type == KRO_HTTP_CONTENTLEN_EXIST;
  return result;
}

bool Answer::AcceptRedirect() {
  if (error.http_status != 302) return false;
  error.is_error = 0;
  return true;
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

}  // namespace kro::yn::auth
