// Signs requests by OAuth 1.0a with HMAC-SHA1 (RFC 5849). Throws std::bad_alloc.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace AbstractStorage {

class OAuth10A {
 public:
  // The parameters in a request's query or form. They are signed, but don't appear in the header.
  using Parameters = std::map<std::string, std::string>;

  // Sets the keys, and calls ResetAuthorizeParams. An empty key or token is left out of the
  // signature and the header.
  void Init(std::string_view consumer_key, std::string_view consumer_secret, std::string_view token,
            std::string_view token_secret);
  // Takes a new time and nonce. This must be done before each request, because a service accepts a
  // pair only once.
  void ResetAuthorizeParams(std::string timestamp = GetTimestamp(), std::string nonce = GetNonce());

  // Returns the signature of a request. `url` must have no query, and its scheme and host must be
  // in lower case.
  std::string GetSignature(std::string_view method, std::string_view url,
                           const Parameters& parameters) const;
  // Returns the value for the header "Authorization".
  std::string GetAuthorizeHeader(std::string_view method, std::string_view url,
                                 const Parameters& parameters) const;

  // Percent-encodes a text.
  static std::string EscEncode(std::string_view text);
  // Percent-encodes a text for the body of a form, where a blank becomes "+".
  static std::string FormEncode(std::string_view text);
  // Returns the seconds since 1970. The time comes from the network clock, or from the user's clock
  // if the network clock is not set.
  static std::string GetTimestamp();
  // Returns 15 to 30 random letters, digits and "_".
  static std::string GetNonce();

 private:
  std::string consumer_key_;
  std::string token_;
  std::string signing_key_ = "&";
  Parameters protocol_;
};

}  // namespace AbstractStorage
