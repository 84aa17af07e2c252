// Successful answers of the authorisation server and of the server for user information.
#pragma once

#include <string>

inline constexpr char kUserAnswer[] =
    R"({"accountId":"81985529216486895","mAccountId":"m-0001","onlineId":"Alice_01",)"
    R"("communityDomain":"ab","region":"GB","language":"en","age":30,"dateOfBirth":"1990-07-05",)"
    R"("subaccount":false,"parentalControl":{"RestrictChat":false,"RestrictUGM":true,)"
    R"("RestrictStoreContent":false}})";

// Returns an answer with an access token. `more` has further members, each with a comma before it.
inline std::string TokenAnswer(const std::string& token, const std::string& more = "") {
  return R"({"access_token":")" + token + R"(","token_type":"bearer","expires_in":3600)" + more +
         "}";
}

inline std::string SsoAnswer(const std::string& cookie) {
  return R"({"token_type":"bearer","scope":"openid","ynsso_token":")" + cookie + "\"}";
}

// Returns the header lines of a redirect with an authorisation code.
inline std::string GrantLines(const std::string& code, const std::string& query = "code=x") {
  return "Location: merun://local/hul?" + query + "\r\nX-YN-GRANT-CODE: " + code + "\r\n";
}
