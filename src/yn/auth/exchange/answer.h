// A server's answer, whose header has come. An abort reaches its reads through the HTTP request.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "yn/auth/exchange/json_members.h"
#include "yn/auth/request.h"

namespace kro::yn::auth {

class Answer {
 public:
  // Any status outside 200 to 207 is an error, until the reader says otherwise.
  int32_t Begin(int32_t http_request);

  // Where a redirect is what the operation asks for.
  bool AcceptRedirect();

  // The value lives as long as the answer. http::kNoSuchField when there is no such line.
  int32_t Header(std::string_view name, std::string_view& value) const;

  // Gives the body to `take(std::string_view)` in chunks, until that fails. A body that ends before
  // its announced length fails here; any other broken read is left to Finish, after what the
  // server has said until then.
  int32_t ReadBody(auto take) {
    char chunk[512];
    uint64_t total = 0;
    while ((last_read_ = Read(chunk, sizeof chunk)) > 0) {
      total += last_read_;
      if (const int32_t result = take(std::string_view(chunk, last_read_)); result < 0) {
        return result;
      }
    }
    return length_ && total < *length_ ? KRO_YN_AUTH_ERROR_BAD_ANSWER : 0;
  }

  // The same for the members of a JSON body.
  int32_t ReadJson(auto take) {
    MemberParser parser(take);
    return ReadBody([&](std::string_view chunk) { return parser.Feed(chunk); });
  }

  // For the authorisation server, which says its refusals in the root object: they are noted, and
  // `take` gets the root's other members.
  int32_t ReadOAuthJson(auto take) {
    return ReadJson([&](const Member& member) {
      return !member.in_root || NoteRefusal(member.name, member.text) ? 0 : take(member);
    });
  }
  // False unless `name` is "error", "error_code" or "error_description".
  bool NoteRefusal(std::string_view name, std::string_view value);

  // The operation's result: the authorisation server's refusal, or else whether the answer has had
  // all that it must.
  int32_t Finish(bool complete = true) const;

  KroYnAuthTokenServerError error = {};

 private:
  int32_t Read(char* buffer, uint32_t size);

  int32_t http_request_ = 0;
  std::optional<uint64_t> length_;
  int32_t last_read_ = 0;
};

}  // namespace kro::yn::auth
