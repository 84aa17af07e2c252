#include "updater/checker/system/update_checker.h"

#include <algorithm>

#include "base/text.h"
#include "platform/log.h"
#include "system/kernel/process.h"
#include "system/regmgr/regmgr.h"
#include "updater/checker/download.h"
#include "updater/checker/system/update_list_parser.h"
#include "updater/update/console.h"

namespace kro::Updater::Checker {
namespace {

// Real lists are far smaller. Without a limit, a server that sends without end could keep the next
// check from ever beginning.
constexpr uint64_t kLongestList = 4 << 20;
constexpr int kMostProbes = 8;

int32_t GetListUrl(std::string* url) {
  char address[513] = {};
  const int32_t read = kroRegMgrGetStr(setting::kUpdateListAddress, address, sizeof address);
  *url = base::FieldText(address).substr(0, sizeof address - 1);
  bool retail;
  if (const int32_t result = IsCex(&retail)) return result;
  if (read == 0 && !url->empty()) return 0;
  if (retail) return GetCdnUrl(url);
  if (read != 0) platform::Log("[ERROR]kroRegMgrGetStr() failed : %x\n\n", read);
  return kNoListAddress;
}

int32_t SendRequest(http::Exchange& exchange) {
  int32_t status;
  int32_t result = exchange.Send();
  if (result == 0) result = exchange.GetStatus(&status);
  if (result != 0 || status == 200) return result;
  platform::LogError("[UpdateChecker] kroHttpGetStatusCode() status code failed : %d\n", status);
  return status == 503 ? kServerUnavailable : kBadHttpStatus;
}

// Makes a request. If its status is 200, `read(http::Exchange&)` reads the answer. A server may
// redirect an http address to https, but never an https address to http.
int32_t Ask(const std::string& url, KroHttpMethods method, Cancellation& cancellation, auto read) {
  Download download;
  int32_t result =
      download.Initialize("kro::Updater::Checker",
                          {.net_pool = 0x4000, .ssl = 0x20000, .http = 0x20000}, "Download/1.00");
  http::Exchange& exchange = download.exchange();
  if (result == 0) {
    result = exchange.Open(download.template_id(), method, url.c_str(), 0, /*keep_alive=*/true);
  }
  if (result == 0 && base::StartsWithIgnoringCase(url, "https:")) {
    result = kroHttpSetHttpsOnly(exchange.id(), 1);
  }
  if (result == 0) {
    result = kroHttpAddRequestHeader(exchange.id(), "Accept-Encoding", "gzip",
                                     KRO_HTTP_HEADER_OVERWRITE);
  }
  if (result != 0) return result;
  const auto run = [&] {
    int32_t answer = SendRequest(exchange);
    if (answer == 0) answer = read(exchange);
    exchange.RateServer(answer == 0);
    return answer;
  };
  return cancellation.Run(run, [&] { exchange.Abort(); });
}

int32_t FetchList(Cancellation& cancellation, UpdateList* list) {
  std::string url;
  if (const int32_t result = GetListUrl(&url)) return result;
  UpdateListParser parser(ListRegionId(), list);
  if (const int32_t result = parser.Initialize()) return result;
  return Ask(url, KRO_HTTP_METHOD_GET, cancellation, [&](http::Exchange& exchange) {
    char buffer[512];
    const int32_t result = exchange.ReadBody(
        buffer, {kLongestList, kTooLong}, [&](auto piece) { return parser.Parse(piece, false); });
    return result != 0 ? result : parser.Parse("", true);
  });
}

int32_t ProbeSize(Cancellation& cancellation, UpdateData* item) {
  return Ask(item->url, KRO_HTTP_METHOD_HEAD, cancellation, [&](http::Exchange& exchange) {
    int32_t type;
    const int32_t result = kroHttpGetResponseContentLength(exchange.id(), &type, &item->size);
    if (result != 0 || type == KRO_HTTP_CONTENTLEN_EXIST) return result;
    return type == KRO_HTTP_CONTENTLEN_CHUNK_ENC ? kSizeIsChunked : kSizeNotGiven;
  });
}

int32_t CheckVogSize(Cancellation& cancellation, UpdateList* list) {
  if (list->system.items.empty()) {
    platform::Log("[ERROR][UpdateChecker::checkVogSize] System VOG is invalid\n\n");
    return kNotInList;
  }
  int probes = 0;
  for (auto* items : {&list->system.items, &list->system_ex.items, &list->recovery.items}) {
    for (UpdateData& item : *items) {
      if (item.size != 0) continue;
      if (++probes > kMostProbes) return kTooLong;
      if (const int32_t result = ProbeSize(cancellation, &item)) return result;
    }
  }
  return 0;
}

bool IsWithheld(const Vog& package) {
  return package.version != 0 && IntegerSetting(setting::kIduMode) == 1;
}

uint32_t RequiredVersion(const ForceUpdate& force, KroUpsrvUpdateCheckForceLevel level,
                         std::string_view title_id) {
  if (level == KRO_UPSRV_FORCE_LEVEL_SYSTEM_0) return force.system_level0;
  if (level == KRO_UPSRV_FORCE_LEVEL_SYSTEM_1) return force.system_level1;
  if (level != KRO_UPSRV_FORCE_LEVEL_TITLE_1 && level != KRO_UPSRV_FORCE_LEVEL_TITLE_2) return 0;
  for (const auto& title : force.titles) {
    if (title.id != title_id.substr(0, ForceUpdate::kIdLength)) continue;
    return std::max(force.system_level1,
                    level == KRO_UPSRV_FORCE_LEVEL_TITLE_1 ? title.level1 : title.level2);
  }
  return force.system_level1;
}

}  // namespace

int32_t GetCdnUrl(std::string* url) {
  return GetUpdateServerUrl("list", "kx9-updatelist.xml", url);
}

int32_t UpdateChecker::ParseUpdateList(bool never_skip, Cancellation& cancellation) {
  list_.reset();
  skipped_ = !never_skip && IsDevelopmentConsole() &&
             IntegerSetting(setting::kUpdateCheck).value_or(0) == 0;
  if (skipped_) return 0;
  UpdateList list;
  if (const int32_t result = FetchList(cancellation, &list)) return result;
  if (const int32_t result = CheckVogSize(cancellation, &list)) return result;
  list_ = std::move(list);
  return 0;
}

int32_t UpdateChecker::CheckForceSystemUpdate(KroUpsrvUpdateCheckForceLevel level,
                                              std::string_view title_id,
                                              KroUpsrvUpdateCheckResult* result) const {
  *result = KRO_UPSRV_CHECK_RESULT_NONE;
  if (level == KRO_UPSRV_FORCE_LEVEL_AVAILABLE) {
    bool available;
    const int32_t code = CheckSystemUpdate(&available);
    if (available) *result = KRO_UPSRV_CHECK_RESULT_UPDATE;
    return code;
  }
  if (!list_) return skipped_ ? 0 : kNoResultYet;
  if (kRunningVersion < RequiredVersion(list_->force, level, title_id)) {
    *result =
        IsWithheld(list_->system) ? KRO_UPSRV_CHECK_RESULT_WITHHELD : KRO_UPSRV_CHECK_RESULT_UPDATE;
  }
  return 0;
}

int32_t UpdateChecker::Check(Package package, bool* available) const {
  *available = false;
  if (!list_) return skipped_ ? 0 : kNoResultYet;
  const Vog& vog = package(*list_);
  if (vog.items.empty()) return kNotInList;
  bool retail;
  if (const int32_t result = IsCex(&retail)) return result;
  *available = vog.version > (retail ? kRunningVersion : 0) && !IsWithheld(vog);
  return 0;
}

int32_t UpdateChecker::Describe(Package package, VogInfo* info) const {
  if (!list_) return kNoResultYet;
  const Vog& vog = package(*list_);
  if (vog.items.empty() || !vog.label) return kNotInList;
  *info = {*vog.label, vog.version, vog.items.front().url, vog.items.front().size};
  return 0;
}

}  // namespace kro::Updater::Checker
