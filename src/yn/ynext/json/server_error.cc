#include "yn/ynext/json/server_error.h"

#include "yn/ynext/util/number_text.h"

namespace {

// Finds the member "code" of the root's member "error". The filter has no entry for the root
// itself, so "error" is in its first level.
constexpr JsonDefEntry kError[] = {{kJsonMember, "error", 1}, kJsonDefEnd};
constexpr JsonDefEntry kCode[] = {{kJsonMember, "code", 0}, kJsonDefEnd};
constexpr const JsonDefEntry* kLevels[] = {kError, kCode};
constexpr JsonDef kFilter = {kLevels, 2};

int32_t OnEvent(JsonParseInfo*, int32_t event, uint32_t depth, uint32_t, const char* name,
                const JsonValueElm* value, int32_t, void* result) {
  // A value without a name is an element of an array in "error", and not a code.
  if (event != kJsonValue || depth != 1 || name == nullptr) return 0;
  int32_t code;
  if (value->type != kJsonNumber || kroYnStrToInt32(value->text, &code, 10, nullptr) < 0 ||
      code < 0 || code > 0xffffff) {
    return KRO_YN_SERVER_ERROR_JSON_INVALID;
  }
  *static_cast<KroYnServerErrorJsonResult*>(result) = {1, code};
  return 0;
}

}  // namespace

int32_t kro::yn::ServerErrorOfCode(int64_t code) {
  if (code < 0 || code >= 0xc00000) return KRO_YN_SERVER_ERROR_UNKNOWN;
  return KRO_YN_SERVER_ERROR_CODE | static_cast<int32_t>(code);
}

int32_t kroYnServerErrorJsonParseInit(JsonParseInfo* info, KroYnServerErrorJsonResult* result) {
  if (result == nullptr) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  *result = {0, -1};
  return kroYnJsonParseInit(info, &kFilter, OnEvent, result);
}

int32_t kroYnServerErrorJsonGetErrorCode(int32_t status, const char* body, uint32_t length) {
  JsonParseInfo info;
  KroYnServerErrorJsonResult result;
  kroYnServerErrorJsonParseInit(&info, &result);
  if (body != nullptr && kroYnServerErrorJsonParse(&info, body, length) == 0 && result.found) {
    return kro::yn::ServerErrorOfCode(result.code);
  }
  if (status < 100 || status > 599) return KRO_YN_SERVER_ERROR_UNKNOWN;
  return KRO_YN_SERVER_ERROR_STATUS | status;
}
