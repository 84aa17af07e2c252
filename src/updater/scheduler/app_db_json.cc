#include "updater/scheduler/app_db_json.h"

#include <optional>
#include <span>

#include "base/scope_exit.h"
#include "base/text.h"
#include "common_lib/json/json_error.h"
#include "common_lib/json/no_memory.h"
#include "common_lib/json/parser.h"
#include "common_lib/qam/file/dir.h"
#include "platform/file.h"
#include "platform/log.h"
#include "system/kernel/file.h"
#include "system/power_control/disk_hold.h"
#include "system/rtc/rtc.h"
#include "updater/events/updater_error.h"
#include "updater/update/console.h"

namespace kro::Updater::Scheduler {
namespace {

constexpr char kPath[] = "/user/system/updater/ryx/appdb.json";

void ForEachMember(auto& info, auto visit) {
  visit("TITLE_ID", info.title_id);
  visit("CONTENT_ID", info.content_id);
  visit("TITLE", info.title);
  visit("APP_VER", info.app_version);
  visit("LAST_ACCESS_TIME", info.last_access_time);
}

int32_t ReadFile(const char* path, std::string* text) {
  const DiskHold disk(kModuleName);
  if (!disk.held()) return kFailed;
  const int32_t file = kroKernelOpen(path, platform::kReadOnlyFile, 0);
  if (file < 0) return file;
  const base::ScopeExit close([&] { kroKernelClose(file); });
  char piece[4096];
  for (int64_t size; (size = kroKernelRead(file, piece, sizeof piece)) > 0;) {
    text->append(piece, size);
  }
  return 0;
}

int32_t WriteFile(const char* path, std::string_view text) {
  const int32_t file =
      kroKernelOpen(path, platform::kReadWrite | platform::kCreate | platform::kTruncate, 0777);
  if (file < 0) return file;
  const base::ScopeExit close([&] { kroKernelClose(file); });
  while (!text.empty()) {
    const int64_t size = kroKernelWrite(file, text.data(), text.size());
    if (size < 0) return static_cast<int32_t>(size);
    text.remove_prefix(size);
  }
  return 0;
}

std::optional<KroRtcTick> ParseSqliteDateTime(std::string text) {
  if (text.size() != 23) return std::nullopt;
  text[10] = 'T';
  text[22] = 'Z';  // in place of the thousandths
  KroRtcTick tick;
  return kroRtcParseDateTime(&tick, text.c_str()) == 0 ? std::optional(tick) : std::nullopt;
}

// Takes the text of an array's next element, up to the comma or the bracket after it.
std::string_view TakeElement(std::string_view* array) {
  int depth = 0;
  bool in_string = false;
  size_t size = 0;
  for (; size < array->size(); ++size) {
    const char c = (*array)[size];
    if (c == '"') {
      in_string = !in_string;
    } else if (in_string) {
      if (c == '\\') ++size;
    } else if (c == '[' || c == '{') {
      ++depth;
    } else if ((c == ']' || c == '}' || c == ',') && depth == 0) {
      break;
    } else if (c == ']' || c == '}') {
      --depth;
    }
  }
  const std::string_view element = array->substr(0, size);
  array->remove_prefix(element.size());
  return element;
}

// Reads the records one by one. The JSON heap has no room for the whole file of somebody who has
// played many titles.
int32_t ReadRecords(std::string_view text, std::vector<AppInfo>* records) {
  text = base::TrimWhiteSpace(text);
  if (!text.starts_with('[')) return Json::kSyntaxError;
  text.remove_prefix(1);
  if (base::TrimWhiteSpace(text) == "]") return 0;
  char separator;
  do {
    Json::Value record;
    const std::string_view element = TakeElement(&text);
    const int32_t result = Json::Parser::parse(record, element.data(), element.size());
    if (result != 0) return result;
    ForEachMember(records->emplace_back(), [&](const char* key, std::span<char> field) {
      base::CopyTerminated(field, record[key].getString());
    });
    if (text.empty()) return Json::kSyntaxError;
    separator = text.front();
    text.remove_prefix(1);
  } while (separator == ',');
  return 0;
}

}  // namespace

int32_t AppDbJson::Open() {
  if (opened_) return 0;
  records_.clear();
  std::string text;
  int32_t result = ReadFile(kPath, &text);
  if (result == 0) result = ReadRecords(text, &records_);
  if (result != 0) platform::Log("[Updater] %s is not read (0x%x)\n", kPath, result);
  opened_ = result == 0;
  return result;
}

int32_t AppDbJson::GetRecentTitle(std::vector<std::string>* title_ids) const {
  KroRtcTick threshold;
  if (const int32_t result = kroRtcGetCurrentTick(&threshold)) return result;
  if (const int32_t result = kroRtcTickAddMonths(&threshold, &threshold, -3)) return result;
  title_ids->clear();
  for (const AppInfo& info : records_) {
    if (ParseSqliteDateTime(info.last_access_time) > threshold) title_ids->push_back(info.title_id);
  }
  return 0;
}

const AppInfo* AppDbJson::GetAppInfo(std::string_view title_id) const {
  for (const AppInfo& info : records_) {
    if (info.title_id == title_id) return &info;
  }
  return nullptr;
}

int32_t AppDbJson::Save(const std::string& path) const {
  if (path.empty()) return kBadParameter;
  std::vector<std::string> title_ids;
  if (const int32_t result = GetRecentTitle(&title_ids)) return result;
  Json::String text;
  const int32_t written = Json::OrNoMemory(kNoMemory, [&] {
    Json::Array records;
    for (const std::string& title_id : title_ids) {
      Json::Object record;
      ForEachMember(*GetAppInfo(title_id),
                    [&](const char* key, const char* value) { record[key] = value; });
      records.emplace_back(record);
    }
    return Json::Value(records).serialize(text);
  });
  if (written != 0) return written;

  const size_t slash = path.rfind('/');
  const std::string folder = path.substr(0, slash == path.npos ? 0 : slash);
  if (!folder.empty() && !qam::Dir::IsExist(folder.c_str())) {
    if (const int32_t result = qam::Dir::CreateRecursive(folder.c_str())) return result;
  }
  return WriteFile(path.c_str(), text);
}

}  // namespace kro::Updater::Scheduler
