#include "abstract_storage/local/local_record.h"

#include <algorithm>
#include <string>

#include "abstract_storage/item_record.h"
#include "base/number.h"
#include "base/text.h"

namespace AbstractStorage {
namespace {

constexpr std::string_view kStart = "AbstractStorage\n0\n";

}  // namespace

int32_t WriteLocalRecord(Content& target, const Item& item, std::string_view extension) {
  if (item.GetPathName().find('\n') != String::npos) return kFailed;
  return OrNoMemory([&] {
    String text = Join(kStart, std::to_string(static_cast<int>(item.GetType())), "\n",
                       item.GetPathName(), "\n");
    if (item.GetType() == ItemType::kContent) text += Join(extension, "\n");
    constexpr int32_t kMode = platform::kReadWrite | platform::kCreate | platform::kTruncate;
    return WriteRecord(target, kMode, 0666, text);
  });
}

std::optional<ItemType> TakeLocalRecordHead(std::string_view& text) {
  if (!text.starts_with(kStart)) return std::nullopt;
  text.remove_prefix(kStart.size());
  return static_cast<ItemType>(
      base::ParseNumber<int32_t>(base::TakeUntil(&text, '\n')).value_or(0));
}

int32_t ReadLocalRecord(Content& source, ItemType type, String& path, String& extension) {
  return OrNoMemory([&] {
    String text;
    if (const int32_t result = ReadRecord(source, text); result < 0) return result;
    std::string_view rest = text;
    const bool content = type == ItemType::kContent;
    if (TakeLocalRecordHead(rest) != type || std::ranges::count(rest, '\n') < (content ? 2 : 1)) {
      return kFailed;
    }
    String new_path(base::TakeUntil(&rest, '\n'));
    if (content) extension = base::TakeUntil(&rest, '\n');
    path = std::move(new_path);
    return 0;
  });
}

}  // namespace AbstractStorage
