#include "yn/ynext/util/jid.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "base/text.h"
#include "platform/deployment.h"
#include "yn/ynext/util/settings.h"
#include "yn/ynext/util/text_output.h"

namespace {

using std::string_view;

bool IsLetterOrDigit(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

bool IsLabel(string_view text) {
  return text.size() == 2 && std::ranges::all_of(text, IsLetterOrDigit);
}

// Returns the beginning of `text` that consists of letters, digits and the characters in `others`.
string_view Word(string_view text, string_view others) {
  const auto belongs = [&](char c) { return IsLetterOrDigit(c) || others.find(c) != others.npos; };
  return {text.begin(), std::ranges::find_if_not(text, belongs)};
}

string_view TextOf(const char* part) { return part != nullptr ? part : ""; }

// Stores the three parts if there is a record and a buffer. Otherwise, it only measures them.
int32_t StoreParts(KroYnJid* jid, char* buffer, uint32_t size, uint32_t* needed, string_view user,
                   std::initializer_list<string_view> domain, string_view resource) {
  if (jid == nullptr) buffer = nullptr;
  size_t resource_offset = 0;
  const int32_t result = kro::yn::WriteTerminated(
      buffer, size, needed, KRO_YN_UTIL_ERROR_INSUFFICIENT, [&](base::ByteWriter& out) {
        out.Text(user);
        out.Zeros(1);
        for (const string_view piece : domain) out.Text(piece);
        out.Zeros(1);
        resource_offset = out.size();
        out.Text(resource);
      });
  if (buffer == nullptr) return 0;
  *jid = {};
  if (result == 0) *jid = {buffer, buffer + user.size() + 1, buffer + resource_offset};
  return result;
}

bool HasOutput(const KroYnJid* jid, const char* buffer, const uint32_t* needed) {
  return (jid != nullptr && buffer != nullptr) || needed != nullptr;
}

}  // namespace

int32_t kroYnUtilParseJid(KroYnJid* jid, const char* text, char* buffer, uint32_t size,
                          uint32_t* needed) {
  if (text == nullptr || !HasOutput(jid, buffer, needed)) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  string_view rest = text + strspn(text, " ");
  if (rest.empty()) return KRO_YN_UTIL_ERROR_INVALID_JID;

  string_view user = Word(rest, "-.+_");
  if (rest.substr(user.size()).starts_with('@')) {
    rest.remove_prefix(user.size() + 1);
  } else {
    user = {};
  }
  string_view domain = Word(rest, "-._");
  while (domain.ends_with('.')) domain.remove_suffix(1);
  // Whatever character follows the domain, it only separates the domain from the resource.
  rest.remove_prefix(std::min(domain.size() + 1, rest.size()));
  return StoreParts(jid, buffer, size, needed, user, {domain}, rest);
}

int32_t kroYnUtilSerializeJid(const KroYnJid* jid, char* buffer, uint32_t size, uint32_t* needed) {
  if (jid == nullptr || TextOf(jid->domain).empty()) return KRO_YN_UTIL_ERROR_INVALID_JID;
  const auto write = [&](base::ByteWriter& out) {
    if (!TextOf(jid->user).empty()) out.Text(jid->user, "@");
    out.Text(jid->domain);
    if (!TextOf(jid->resource).empty()) out.Text("/", jid->resource);
  };
  return kro::yn::WriteTerminated(buffer, size, needed, KRO_YN_UTIL_ERROR_INSUFFICIENT, write);
}

int32_t kroYnUtilJidToYnId(KroYnId* id, const KroYnJid* jid) {
  if (id == nullptr || jid == nullptr) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  const string_view user = TextOf(jid->user);
  const string_view resource = TextOf(jid->resource);
  string_view domain = TextOf(jid->domain);
  const string_view first = base::TakeUntil(&domain, '.');
  const string_view second = base::TakeUntil(&domain, '.');
  base::TakeUntil(&domain, '.');  // the environment
  if (user.empty() || user.size() > sizeof(id->handle.data) || !IsLabel(first) ||
      !IsLabel(second) || resource.size() > sizeof(id->platform) ||
      domain != platform::DeployedText("service_domain")) {
    return KRO_YN_UTIL_ERROR_INVALID_JID;
  }
  *id = {{}, {first[0], first[1], second[0], second[1]}, {}, 1, {}};
  base::CopyPadded(id->handle.data, user);
  base::CopyPadded(id->platform, resource);
  return 0;
}

int32_t kroYnUtilYnIdToJid(KroYnJid* jid, const KroYnId* id, char* buffer, uint32_t size,
                           uint32_t* needed) {
  if (id == nullptr || !HasOutput(jid, buffer, needed)) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  const string_view user = base::FieldText(id->handle.data);
  const string_view first(id->domain, 2);
  const string_view second(id->domain + 2, 2);
  if (id->valid != 1 || user.empty() || !IsLabel(first) || !IsLabel(second)) {
    return KRO_YN_UTIL_ERROR_INVALID_YN_ID;
  }
  char environment[KRO_YN_ENV_NAME_SIZE];
  if (const int32_t result = kroYnUtilGetEnv(environment); result < 0) return result;
  const auto service = platform::DeployedText("service_domain");
  if (!service) return KRO_YN_UTIL_ERROR_INVALID_JID;
  return StoreParts(jid, buffer, size, needed, user,
                    {first, ".", second, ".", environment, ".", *service},
                    base::FieldText(id->platform));
}
