#include "common_lib/xml/document_loader.h"

#include <unistd.h>

#include "base/descriptor.h"
#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/loader/document_scanner.h"
#include "platform/file.h"

namespace zHUtils {

zHResult GetDocumentFromBuffer(std::string_view text, std::unique_ptr<zHroDoc>& document) {
  if (!text.data()) return zhro::kInvalidArgument;
  document.reset();
  zHroXMLToD scanner;
  const zHResult result = scanner.Parse(text, true);
  if (result == 0) document = scanner.TakeDocument();
  return result;
}

zHResult GetDocument(const char* path, std::unique_ptr<zHroDoc>& document) {
  if (!path) return zhro::kInvalidArgument;
  document.reset();
  const base::Descriptor file(platform::Open(path, platform::kReadOnlyFile, 0));
  struct stat status;
  if (!file || fstat(file.get(), &status) != 0) return zhro::kNoMemory;
  const auto size = static_cast<size_t>(status.st_size);
  zhro::Buffer text;
  if (!text.Reserve(size + 1) || read(file.get(), text.data(), size) != status.st_size) {
    return zhro::kNoMemory;
  }
  text.set_size(size);
  return GetDocumentFromBuffer(text.view(), document);
}

}  // namespace zHUtils
