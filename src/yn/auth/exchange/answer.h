// A server's answer.
#pragma once

#include <cstdint>
#include <string_view>

#include "http/client/exchange.h"
#include "yn/auth/exchange/json_members.h"
#include "yn/auth/request.h"

namespace kro::yn::auth {

class Answer {
 public:
  explicit Answer(http::Exchange& exchange) : exchange_(exchange) {}

  // When the header has come. Any status outside 200 to 207 is an error, until the reader says
  // otherwise.
  int32_t Begin();

  // Where a redirect is what the operation asks for.
  bool AcceptRedirect();

  // The value lives as long as the exchange. http::kNoSuchField when there is no such line.
  int32_t Header(const char* name, std::string_view& value) const {
    return exchange_.GetField(name, &value);
  }

  // Gives the body to `take(std::string_view)` in chunks, until that fails. A body that ends before
  // its announced length fails here; any other broken read is left to Finish, after what the
  // server has said until then.
  int32_t ReadBody(auto take) {
    char chunk[512];
    int32_t taken = 0;
    last_read_ = exchange_.ReadBody(chunk, {kLongestBody, KRO_YN_AUTH_ERROR_BAD_ANSWER},
                                    [&](std::string_view piece) { return taken = take(piece); });
    if (taken < 0) return taken;
    return last_read_ < 0 && has_length_ ? KRO_YN_AUTH_ERROR_BAD_ANSWER : 0;
  }

  // Reads the body as JSON and hands `take` each of its members.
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
  // Far above any real answer.
  static constexpr uint64_t kLongestBody = 1 << 20;

  http::Exchange& exchange_;
  bool has_length_ = false;
  int32_t last_read_ = 0;
};

}  // namespace kro::yn::auth
