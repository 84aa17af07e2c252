// A server's answer to an operation, while it is being read.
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

  // Reads the status from the header. Any status outside 200 to 207 counts as an error, unless
  // AcceptRedirect accepts it.
  int32_t Begin();

  // Returns whether the answer is a redirect. If it is, it doesn't count as an error. Operations
  // that expect a redirect call this function.
  bool AcceptRedirect();

  // Finds a line of the header. The value stays valid as long as the exchange. Returns
  // http::kNoSuchField if there is no such line.
  int32_t Header(const char* name, std::string_view& value) const {
    return exchange_.GetField(name, &value);
  }

  // Calls `take(std::string_view)` with each piece of the body, until `take` fails. If the body
  // breaks off, the call fails only if the header has announced the body's length. Otherwise, the
  // failure is left to Finish, because the pieces may contain the server's refusal.
  int32_t ReadBody(auto take) {
    char chunk[512];
    int32_t taken = 0;
    last_read_ = exchange_.ReadBody(chunk, {kLongestBody, KRO_YN_AUTH_ERROR_BAD_ANSWER},
                                    [&](std::string_view piece) { return taken = take(piece); });
    if (taken < 0) return taken;
    return last_read_ < 0 && has_length_ ? KRO_YN_AUTH_ERROR_BAD_ANSWER : 0;
  }

  // Reads the body as JSON and calls `take(const Member&)` for each of its members.
  int32_t ReadJson(auto take) {
    MemberParser parser(take);
    return ReadBody([&](std::string_view chunk) { return parser.Feed(chunk); });
  }

  // Reads the body of an answer from the authorisation server. That server reports a refusal in
  // members of the root object. They are stored in `error`, and `take` gets all other members of
  // the root.
  int32_t ReadOAuthJson(auto take) {
    return ReadJson([&](const Member& member) {
      return !member.in_root || NoteRefusal(member.name, member.text) ? 0 : take(member);
    });
  }
  // Stores a part of a refusal in `error`. Returns false if `name` isn't the name of such a part,
  // which is "error", "error_code" or "error_description".
  bool NoteRefusal(std::string_view name, std::string_view value);

  // Returns the operation's result: the code of the server's refusal, or a failure if reading broke
  // off or the answer was not `complete`, and otherwise 0.
  int32_t Finish(bool complete = true) const;

  KroYnAuthTokenServerError error = {};

 private:
  // No real answer comes near this size.
  static constexpr uint64_t kLongestBody = 1 << 20;

  http::Exchange& exchange_;
  bool has_length_ = false;
  int32_t last_read_ = 0;
};

}  // namespace kro::yn::auth
