// The query with which a request informs the content delivery network (CDN) about its download.
#pragma once

#include <cstdint>

#include "dreb/base/heap.h"

namespace oru {

class OruCdn {
 public:
  using Pairs = orumap<orustring, orustring>;

  // Appends the pairs as "a=1&b=2", in the order of their keys, percent-encoded, and without a "?"
  // or "&" before the first.
  static void Append(const Pairs& pairs, orustring& query);

  // Appends the pairs for the download of a package: the country and a digest of the user's account
  // id. If the account id is unavailable, returns an error, but still appends the rest.
  static int32_t getCdnQueryGamePkg(int32_t user_id, orustring& query);
  // Appends the pairs for the download of a patch: the console's product code. If that is
  // unavailable, returns an error, but still appends the rest.
  static int32_t getCdnQueryGamePatch(orustring& query);
};

}  // namespace oru
