// Signs requests by OAuth 1.0a with HMAC-SHA1 (RFC 5849). Throws std::bad_alloc.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace AbstractStorage {

class OAuth10A {
 public:
  // Those of a request's query or form. They are signed, and are not in the header.
  using Parameters = std::map<std::string, std::string>;

  // Also resets the parameters. An empty key or token is left out of them.
  void Init(std::string_view consumer_key, std::string_view consumer_secret, std::string_view token,
            std::string_view token_secret);
  // A service takes each pair of time and nonce once, so each request needs a reset.
  void ResetAuthorizeParams(std::string timestamp = GetTimestamp(), std::string nonce = GetNonce());

  // `url` has no query, and its scheme and host are in lower case.
  std::string GetSignature(std::string_view method, std::string_view url,
                           const Parameters& parameters) const;
  // The value of "Authorization".
  std::string GetAuthorizeHeader(std::string_view method, std::string_view url,
                                 const Parameters& parameters) const;

  // Percent-encoding. For a form, a blank becomes "+".
  static std::string EscEncode(std::string_view text);
  static std::string FormEncode(std::string_view text);
  // Seconds since 1970 by the network clock, or by the user's when that is not set.
  static std::string GetTimestamp();
  // 15 to 30 letters, digits and "_".
  static std::string GetNonce();

 private:
  std::string consumer_key_;
  std::string token_;
  std::string signing_key_ = "&";
  Parameters protocol_;
};

}  // namespace AbstractStorage
