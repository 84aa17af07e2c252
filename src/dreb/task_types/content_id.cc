#include "dreb/task_types/content_id.h"

#include <algorithm>

#include "base/percent.h"
#include "base/text.h"
#include "dreb/base/dreb_error.h"

namespace oru {

int32_t OruTaskContentId::Assign(std::string_view text) {
  const auto allowed = [](char c) { return base::IsUnreserved(c) && c != '.' && c != '~'; };
  if (text.size() != kLength || !std::ranges::all_of(text, allowed)) return kBadArgument;
  base::CopyTerminated(text_, text);
  return 0;
}

int32_t OruTaskContentId::GetTitleId(orustring& title_id) const {
  if (text().empty()) return kBadArgument;
  title_id = text().substr(7, 9);
  return 0;
}

}  // namespace oru
