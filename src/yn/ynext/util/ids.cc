#include "yn/ynext/util/ids.h"

#include <cstdio>
#include <cstring>
#include <string_view>
#include <tuple>

#include "base/text.h"
#include "yn/ynext/util/number_text.h"

namespace {

// The names of the platforms, in the order of KroYnPlatformType.
constexpr char kPlatforms[][4] = {"", "jr5", "zw2", "kx9"};

constexpr size_t kTitleIdLength = 12;
constexpr size_t kTitleLetters = sizeof(KroYnCommunicationId::data);

bool HasPlatform(const KroYnId& id) { return id.platform[0] != '\0'; }

int32_t CheckPair(const KroYnId* a, const KroYnId* b) {
  if (a == nullptr || b == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  return a->valid == 1 && b->valid == 1 ? 0 : KRO_YN_UTIL_ERROR_INVALID_YN_ID;
}

// Returns what two ids are compared by.
auto Key(const KroYnId& id, const char* platform) {
  return std::tuple(base::FieldText(id.handle.data), std::string_view(id.domain, sizeof(id.domain)),
                    std::string_view(platform, sizeof(id.platform)));
}

int32_t Canonicalize(KroYnId* id, int32_t reset, KroYnPlatformType type) {
  if (id == nullptr) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  if (reset != 0) kroYnSetPlatformType(id, KRO_YN_PLATFORM_TYPE_NONE);
  if (id->valid != 1) return KRO_YN_UTIL_ERROR_INVALID_YN_ID;
  return HasPlatform(*id) ? 0 : kroYnSetPlatformType(id, type);
}

}  // namespace

int32_t kroYnCmpOnlineId(const KroYnOnlineId* a, const KroYnOnlineId* b) {
  if (a == nullptr || b == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  return strncmp(a->data, b->data, sizeof(a->data)) == 0 ? 0 : KRO_YN_UTIL_ERROR_NOT_MATCH;
}

int32_t kroYnCmpYnId(const KroYnId* a, const KroYnId* b) {
  if (const int32_t result = CheckPair(a, b); result < 0) return result;
  const KroYnId* platform_of_b = HasPlatform(*a) && HasPlatform(*b) ? b : a;
  return Key(*a, a->platform) == Key(*b, platform_of_b->platform) ? 0 : KRO_YN_UTIL_ERROR_NOT_MATCH;
}

int32_t kroYnCmpYnIdInOrder(const KroYnId* a, const KroYnId* b, int32_t* order) {
  if (order == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  if (const int32_t result = CheckPair(a, b); result < 0) return result;
  const auto key = [](const KroYnId& id) {
    return Key(id, HasPlatform(id) ? id.platform : kPlatforms[KRO_YN_PLATFORM_TYPE_KX9]);
  };
  const auto relation = key(*a) <=> key(*b);
  *order = (relation > 0) - (relation < 0);
  return 0;
}

int32_t kroYnGetPlatformType(const KroYnId* id) {
  if (id == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  if (!HasPlatform(*id)) return KRO_YN_PLATFORM_TYPE_NONE;
  for (int32_t type = 1; type < std::ssize(kPlatforms); ++type) {
    if (memcmp(id->platform, kPlatforms[type], sizeof(id->platform)) == 0) return type;
  }
  return KRO_YN_ERROR_UNKNOWN_PLATFORM_TYPE;
}

int32_t kroYnSetPlatformType(KroYnId* id, int32_t type) {
  if (id == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  if (type < 0 || type >= std::ssize(kPlatforms)) return KRO_YN_ERROR_UNKNOWN_PLATFORM_TYPE;
  base::CopyPadded(id->platform, kPlatforms[type]);
  return 0;
}

int32_t kroYnUtilCanonicalizeYnIdForKx9(KroYnId* id, int32_t reset) {
  return Canonicalize(id, reset, KRO_YN_PLATFORM_TYPE_KX9);
}

int32_t kroYnUtilCanonicalizeYnIdForZw2(KroYnId* id, int32_t reset) {
  return Canonicalize(id, reset, KRO_YN_PLATFORM_TYPE_ZW2);
}

int32_t kroYnUtilParseTitleId(KroYnCommunicationId* id, const char* text) {
  if (id == nullptr || text == nullptr) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  const size_t length = strlen(text);
  if (length <= kTitleLetters || length > kTitleIdLength || text[kTitleLetters] != '_') {
    return KRO_YN_UTIL_ERROR_INVALID_TITLE_ID;
  }
  int32_t number = 0;  // stays 0 if no number follows
  kroYnStrToInt32(text + kTitleLetters + 1, &number, 10, nullptr);
  *id = {};
  memcpy(id->data, text, kTitleLetters);
  id->num = static_cast<uint8_t>(number);
  return 0;
}

int32_t kroYnUtilBuildTitleId(const KroYnCommunicationId* id, char* text, uint32_t size) {
  if (id == nullptr || text == nullptr) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  if (size <= kTitleIdLength) return KRO_YN_UTIL_ERROR_INSUFFICIENT;
  if (id->num > 99) return KRO_YN_UTIL_ERROR_INVALID_TITLE_ID;
  snprintf(text, size, "%.9s_%02d", id->data, id->num);
  return 0;
}
