// What a request to the content delivery network says about its download.
#pragma once

#include <cstdint>

#include "dreb/base/heap.h"

namespace oru {

class OruCdn {
 public:
  using Pairs = orumap<orustring, orustring>;

  // "a=1&b=2": in the order of the keys, percent-encoded, with nothing before the first.
  static void Append(const Pairs& pairs, orustring& query);

  // Both append the part that a task stores. What can't be had is left out; the result is that of
  // the user's account id, and of the product code.
  static int32_t getCdnQueryGamePkg(int32_t user_id, orustring& query);
  static int32_t getCdnQueryGamePatch(orustring& query);
};

}  // namespace oru
