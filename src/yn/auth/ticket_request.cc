// Gets a ticket. A line of the answer's header says whether the server has issued one, whatever the
// HTTP status is:
//
//   X-YN-Status: OK
//   X-YN-Status: NG; reason=1f

#include <algorithm>

#include "base/any_null.h"
#include "base/text.h"
#include "yn/auth/account_client.h"
#include "yn/auth/exchange/request_object.h"
#include "yn/auth/hosts.h"

namespace kro::yn::auth {
namespace {

constexpr size_t kLongestVerdict = 256;
constexpr std::string_view kReason = "reason";

using Word = char[31];

// Stores `text` without its blanks and without `filler`. Returns false if that is too long.
bool Squeeze(Word& word, std::string_view text, char filler) {
  size_t length = 0;
  for (const char c : text) {
    if (c == ' ' || c == filler) continue;
    if (length == sizeof word - 1) return false;
    word[length++] = c;
  }
  word[length] = '\0';
  return true;
}

// Returns the code of a refusal, or 0. Only a verdict that begins with "NG" is a refusal.
int32_t Judge(std::string_view verdict) {
  if (verdict.size() > kLongestVerdict) return 0;
  Word word;
  if (!Squeeze(word, base::TakeUntil(&verdict, ';'), ':')) return KRO_YN_ERROR_OUT_OF_MEMORY;
  if (!base::StartsWithIgnoringCase(word, "NG")) return 0;
  int32_t refusal = KRO_YN_AUTH_ERROR_TICKET_REFUSED_UNKNOWN;
  for (size_t at; (at = verdict.find(kReason)) != verdict.npos;) {
    verdict.remove_prefix(at + kReason.size());
    if (!Squeeze(word, base::TakeUntil(&verdict, ';'), '=')) return KRO_YN_ERROR_OUT_OF_MEMORY;
    const int32_t reason = LeadingNumber(word, 16);
    refusal = reason >= 0 && reason < 0x100 ? KRO_YN_AUTH_ERROR_TICKET_REFUSED | reason
                                            : KRO_YN_AUTH_ERROR_TICKET_REFUSED_UNKNOWN;
  }
  return refusal;
}

int32_t ReadTicket(Answer& answer, std::span<uint8_t> ticket, uint32_t& length) {
  std::string_view verdict;
  int32_t result = answer.Header("X-YN-Status", verdict);
  if (result >= 0) result = Judge(verdict);
  if (result >= 0 && !answer.error.is_error) {
    length = 0;
    result = answer.ReadBody([&](std::string_view chunk) {
      if (length + chunk.size() >= ticket.size()) return KRO_YN_ERROR_OUT_OF_MEMORY;
      std::ranges::copy(chunk, ticket.begin() + length);
      length += chunk.size();
      return 0;
    });
  }
  return result < 0 ? result : answer.Finish();
}

}  // namespace
}  // namespace kro::yn::auth

int32_t kroYnAuthCoreGetTicket(KroYnAuthCoreRequest* request, const KroYnAccessToken* access_token,
                               uint32_t size, uint32_t* length, uint8_t* ticket,
                               KroYnAuthCoreServerError* server_error) {
  using namespace kro::yn::auth;
  if (base::AnyNull(request, access_token, length, ticket)) return KRO_YN_ERROR_INVALID_ARGUMENT;
  const Message message = {
      .host = kroYnAuthTokenGetTicketFqdn,
      .path = "/nav/auth_token",
      .headers = {{"X-YN-Version", "4.00"}, {"X-Platform-Version", "KX9 0.91"}},
      .form = {{"access_token", base::FieldText(access_token->text)}},
      .own_issuers_only = true};
  return request->Perform(message, server_error, [&](Answer& answer) {
    return ReadTicket(answer, {ticket, size}, *length);
  });
}
