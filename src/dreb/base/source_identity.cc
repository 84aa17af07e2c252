#include "dreb/base/source_identity.h"

#include <string_view>

#include "dreb/base/dreb_error.h"

namespace oru {
namespace {

// Returns whether two validators have the same "ETag" or the same "Last-Modified".
bool NameSameVersion(std::string_view a, std::string_view b) {
  // The date begins after the last quote, or at the start if there is no quote.
  const size_t date_of_a = a.rfind('"') + 1, date_of_b = b.rfind('"') + 1;
  const auto equal = [](std::string_view x, std::string_view y) { return !x.empty() && x == y; };
  return equal(a.substr(0, date_of_a), b.substr(0, date_of_b)) ||
         equal(a.substr(date_of_a), b.substr(date_of_b));
}

}  // namespace

int32_t OruSourceIdentity::Recognize(const OruSourceIdentity& found) {
  if (length >= 0 && found.length >= 0 && found.length != length) {
    return found.length < length ? kSourceEndedEarly : kBadData;
  }
  if (!validator.empty() && !NameSameVersion(validator, found.validator)) return kSourceChanged;
  if (length < 0) length = found.length;
  if (validator.empty()) validator = found.validator;
  return 0;
}

}  // namespace oru
