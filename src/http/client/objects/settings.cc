#include "http/client/objects/settings.h"

namespace http {

void KroHttpSettings::CopyFrom(const KroHttpSettings& other) {
  Options::operator=(other);
  proxy = other.proxy;
  username = other.username;
  password = other.password;
  ThrowIfNoMemory(headers.CopyFrom(other.headers));
}

void KroHttpSettings::SetCredentials(std::string_view url_username, std::string_view url_password) {
  if (url_username.empty() && url_password.empty()) return;
  constexpr size_t kLongest = 256;
  const size_t length = url_username.empty() || url_password.empty() ? 0 : kLongest;
  username = url_username.substr(0, length);
  password = url_password.substr(0, length);
}

}  // namespace http
