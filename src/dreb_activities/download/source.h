// The source of a download's bytes.
#pragma once

#include <memory>

#include "dreb/base/file/file_reader.h"
#include "dreb/base/http/http_reader.h"

namespace oru {

// Makes a reader for the web or for a local file. Throws std::bad_alloc if there is no memory.
inline std::shared_ptr<OruReader> MakeSourceReader(bool network, const OruCancel& cancel) {
  if (network) return MakeShared<OruHttpReader>(&cancel);
  return MakeShared<OruFileReader>(&cancel);
}

}  // namespace oru
