// Where a download's bytes come from.
#pragma once

#include <memory>

#include "dreb/base/file/file_reader.h"
#include "dreb/base/http/http_reader.h"

namespace oru {

// Throws like a container.
inline std::shared_ptr<OruReader> MakeSourceReader(bool network, const OruCancel& cancel) {
  if (network) return MakeShared<OruHttpReader>(&cancel);
  return MakeShared<OruFileReader>(&cancel);
}

}  // namespace oru
