#include "dreb/task_types/content_id.h"

#include <algorithm>

#include "base/percent.h"
#include "base/text.h"
#include "dreb/base/dreb_error.h"

namespace oru {
namespace {

constexpr size_t kTitleIdLength = 9;

bool IsName(std::string_view text, size_t length) {
  const auto allowed = [](char c) { return base::IsUnreserved(c) && c != '.' && c != '~'; };
  return text.size() == length && std::ranges::all_of(text, allowed);
}

}  // namespace

bool OruTaskContentId::IsTitleId(std::string_view text) { return IsName(text, kTitleIdLength); }

int32_t OruTaskContentId::Assign(std::string_view text) {
  if (!IsName(text, kLength)) return kBadArgument;
  base::CopyTerminated(text_, text);
  return 0;
}

int32_t OruTaskContentId::GetTitleId(orustring& title_id) const {
  if (text().empty()) return kBadArgument;
  title_id = text().substr(7, kTitleIdLength);
  return 0;
}

}  // namespace oru
