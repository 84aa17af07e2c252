// Tells whether a source that is read in several requests is still the same. If the service
// replaces a file between two of them, a download would otherwise join the beginning of the old
// file to the end of the new one.
#pragma once

#include <cstdint>

#include "dreb/base/heap.h"

namespace oru {

// The validator of a version for which the server has neither a tag nor a date.
constexpr char kNamelessVersion[] = "-";

struct OruSourceIdentity {
  // The length of the whole source, or -1 while it is unknown.
  int64_t length = -1;
  // What the server calls this version of the source: its strong "ETag" with the quotes, and right
  // behind it the "Last-Modified". One of them may be missing; if both are, it is
  // kNamelessVersion. Empty while the version is unknown.
  orustring validator = {};

  // Compares this source with what a server has answered. If it is the same source, as far as one
  // can tell, the call takes over what only `found` knows and returns 0. Otherwise it returns
  // kSourceEndedEarly for a shorter source, kBadData for a longer one, and kSourceChanged for
  // another version.
  //
  // Two mirrors may give the same version different tags or different dates. So it is another
  // version only if both differ.
  int32_t Recognize(const OruSourceIdentity& found);
};

}  // namespace oru
