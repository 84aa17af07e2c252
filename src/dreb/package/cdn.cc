#include "dreb/package/cdn.h"

#include <utility>

#include "dreb/base/http/http_url.h"
#include "dreb/base/ut.h"
#include "dreb/package/yn_util.h"

namespace oru {
namespace {

int32_t Describe(OruCdn::Pairs pairs, const char* key, const orustring& value, int32_t result,
                 orustring& query) {
  pairs.emplace("downloadType", "ob");
  if (result >= 0) pairs.emplace(key, value);
  OruCdn::Append(pairs, query);
  return result;
}

}  // namespace

void OruCdn::Append(const Pairs& pairs, orustring& query) {
  const char* separator = "";
  for (const auto& [key, value] : pairs) {
    query += std::exchange(separator, "&");
    query += OruHttpUrl::encode(key.c_str()) + "=" + OruHttpUrl::encode(value.c_str());
  }
}

int32_t OruCdn::getCdnQueryGamePkg(int32_t user_id, orustring& query) {
  Pairs pairs;
  if (orustring country; OruYnUtil::getAccountCountry(user_id, country) >= 0) {
    pairs.emplace("country", country);
  }
  orustring hash;
  const int32_t result = OruYnUtil::getAccountIdHash(user_id, hash);
  return Describe(std::move(pairs), "q", hash, result, query);
}

int32_t OruCdn::getCdnQueryGamePatch(orustring& query) {
  orustring code;
  const int32_t result = OruUT::getProductCode(code);
  return Describe({}, "product", code, result, query);
}

}  // namespace oru
