// By what a source is known again that is read over several requests. Without it, the beginning of
// one file and the end of its successor would become a third.
#pragma once

#include <cstdint>

#include "dreb/base/heap.h"

namespace oru {

struct OruSourceIdentity {
  // Of the whole source; -1 while it is unknown.
  int64_t length = -1;
  // The server's word for this state of the source: its strong "ETag", or else its "Last-Modified".
  // Empty while it is unknown.
  orustring validator = {};

  // Takes over what `found` adds, and gives 0, unless `found` is another source: kSourceEndedEarly
  // for a shorter one, kBadData for a longer one, kSourceChanged for another validator.
  int32_t Recognize(const OruSourceIdentity& found);
};

}  // namespace oru
