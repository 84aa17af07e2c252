// Checks whether a source that is read in several requests is still the same. Without this check, a
// download would join the beginning of an old file to the end of a new one if the service replaced
// the file between two requests.
#pragma once

#include <cstdint>

#include "dreb/base/heap.h"

namespace oru {

struct OruSourceIdentity {
  // The length of the whole source, or -1 while it is unknown.
  int64_t length = -1;
  // The server's names for this version of the source: its strong "ETag" including the quotes,
  // immediately followed by its "Last-Modified". One of them may be missing. Empty while the
  // version is unknown, because the server hasn't named it yet.
  orustring validator = {};

  // Compares this source with the one that a server has answered from. If they seem to be the same,
  // adds any information that only `found` has, and returns 0. Otherwise it returns
  // kSourceEndedEarly for a shorter source, kBadData for a longer one, and kSourceChanged for
  // another version.
  //
  // Two mirrors may have different tags or different dates for the same version, so kSourceChanged
  // is returned only if both differ.
  int32_t Recognize(const OruSourceIdentity& found);
};

}  // namespace oru
