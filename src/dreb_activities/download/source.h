// Where a download's bytes come from.
#pragma once

#include <memory>
#include <string_view>

#include "dreb/base/file/file_reader.h"
#include "dreb/base/http/http_reader.h"

namespace oru {

inline bool IsNetworkSource(std::string_view uri) {
  return uri.starts_with("http://") || uri.starts_with("https://");
}

// Throws like a container.
inline std::shared_ptr<OruReader> MakeSourceReader(bool network, const OruCancel& cancel) {
  if (network) return MakeShared<OruHttpReader>(&cancel);
  return MakeShared<OruFileReader>(&cancel);
}

}  // namespace oru
