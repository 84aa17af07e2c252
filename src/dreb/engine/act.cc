#include "dreb/engine/act.h"

#include "base/scope_exit.h"
#include "common_lib/json/no_memory.h"
#include "dreb/base/http/http_client.h"
#include "dreb/base/http/http_url.h"
#include "dreb/base/ut.h"
#include "dreb/package/cdn.h"
#include "dreb/task_types/keys.h"

namespace oru {
namespace {

int32_t BuildCdnQuery(KroDrebTaskId id, const OruCancel& cancel, const orustring& url,
                      orustring& query, auto describe) {
  query.clear();
  if (!OruHttpUrl::IsWeb(url)) return 0;
  OruCdn::Pairs pairs = {{"downloadId", OruUT::formatString("%08x", id)}};
  OruHttpUriElement parts;
  orustring address;
  if (OruHttpUri::Parse(url, parts) >= 0 &&
      OruHttp::getIpAddress(parts.host, cancel, address) >= 0) {
    pairs.emplace("serverIpAddr", address);
  }
  query = "?";
  OruCdn::Append(pairs, query);
  orustring description;
  const int32_t result = describe(description);
  if (result >= 0 && !description.empty()) query += "&" + description;
  return result;
}

}  // namespace

int32_t OruAct::execute() {
  task_.AddListener(this);
  const base::ScopeExit stop_listening([this] { task_.RemoveListener(this); });
  const int32_t prepared = kro::Json::OrNoMemory(kNoMemory, [this] { return preProcess(); });
  const int32_t result =
      prepared < 0 ? prepared : kro::Json::OrNoMemory(kNoMemory, [this] { return mainProcess(); });
  postProcess();
  // Each further attempt has to fetch again what this one had in memory. If the activity has
  // retries, this failure therefore uses up one of them. If it has none, the task goes back to its
  // queue.
  if (result == kNoMemory && getRetryCount() > 0) requeue_on_error_ = false;
  if (prepared < 0) return prepared;
  if (result < 0) return cancel_.IsCanceled() ? kCanceled : result;
  requeue_on_error_ = false;
  return 0;
}

void OruAct::cancel() {
  cancel_.cancel();
  onCancelled();
}

void OruAct::TaskCancelled(const OruTask&) {
  if (!cancel_.IsCanceled()) cancel();
}

int32_t OruAct::getValue(OruParamKey key, OruTaskContentId& id) const {
  orustring text;
  const int32_t result = getValue(key, text);
  return result < 0 ? result : id.Assign(text);
}

int32_t OruAct::getCdnQuery(const orustring& url, orustring& query) const {
  return BuildCdnQuery(task_.id(), cancel_, url, query,
                       [this](orustring& part) { return getValue(key::kCdnQuery, part); });
}

int32_t OruAct::getCdnQueryGamePatch(const orustring& url, orustring& query) const {
  return BuildCdnQuery(task_.id(), cancel_, url, query, OruCdn::getCdnQueryGamePatch);
}

}  // namespace oru
