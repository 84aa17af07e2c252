#include "dreb/base/source_identity.h"

#include "dreb/base/dreb_error.h"

namespace oru {

int32_t OruSourceIdentity::Recognize(const OruSourceIdentity& found) {
  if (length >= 0 && found.length >= 0 && found.length != length) {
    return found.length < length ? kSourceEndedEarly : kBadData;
  }
  if (!validator.empty() && !found.validator.empty() && found.validator != validator) {
    return kSourceChanged;
  }
  if (length < 0) length = found.length;
  if (validator.empty()) validator = found.validator;
  return 0;
}

}  // namespace oru
