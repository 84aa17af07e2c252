// What a request to the content delivery network (CDN) says about its download.
#pragma once

#include <cstdint>

#include "dreb/base/heap.h"

namespace oru {

class OruCdn {
 public:
  using Pairs = orumap<orustring, orustring>;

  // Appends "a=1&b=2": the pairs in the order of their keys, percent-encoded, and without a "?" or
  // "&" before the first.
  static void Append(const Pairs& pairs, orustring& query);

  // Appends what a package's task stores about its download: the country and a digest of the user's
  // account id. Returns a failure if the account id can't be had. Then `query` has the rest.
  static int32_t getCdnQueryGamePkg(int32_t user_id, orustring& query);
  // Appends what a patch's task stores about its download: the console's product code. Returns a
  // failure if that can't be had. Then `query` has the rest.
  static int32_t getCdnQueryGamePatch(orustring& query);
};

}  // namespace oru
