#include "yn/savedata/savedata_upload.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "base/mutex.h"
#include "common_lib/frame/instance.h"
#include "http/client/exchange.h"
#include "http/client/web_contexts.h"
#include "platform/deployment.h"
#include "platform/net/wait_limit.h"

namespace {

constexpr std::string_view kSeparator = "\r\n\r\n";
constexpr uint32_t kSecond = 1'000'000;

// A whole upload may take as long as it needs. But a server that takes or sends only a byte now and
// then can't hold up a single call for longer than this.
constexpr std::chrono::minutes kLongestCall(5);

int32_t Send(int32_t request, const void* data, uint32_t size) {
  const platform::WaitLimit limit(kLongestCall);
  const int32_t result = kroHttpSendRequest(request, data, size);
  if (result < 0 && result != http::kAborted) kroHttpRateServer(request, false);
  return result;
}
int32_t Send(int32_t request, std::string_view text) {
  return Send(request, text.data(), text.size());
}

class Client {
 public:
  int32_t Open() {
    const auto host = platform::DeployedHost("save_data_host");
    if (!host) return http::kBadArgument;
    url_ = "https://" + *host + "/pyx/sec/set_save_data_by_signed";
    const int32_t result = contexts_.Open("KroYnCommunityRyxCore", {0x40000, 0x20000, 0x10000});
    if (result < 0) return result;
    const int32_t settings = kroHttpCreateTemplate(contexts_.http(), "RYX-Community-agent/1.0.0",
                                                   KRO_HTTP_VERSION_1_1, 0);
    if (settings < 0) return settings;
    // The time limits come first, because the connection copies them when it is created.
    kroHttpSetConnectTimeOut(settings, 30 * kSecond);
    kroHttpSetSendTimeOut(settings, 120 * kSecond);
    kroHttpSetRecvTimeOut(settings, 120 * kSecond);
    kroHttpSetHttpsOnly(settings, 1);
    // The service needs no cookies. A gateway's cookies could make the requests too long, or lead
    // all uploads to the same server, even if it is out of order.
    kroHttpSetCookieEnabled(settings, 0);
    connection_ = kroHttpCreateConnectionWithURL(settings, url_.c_str(), 0);
    return std::min(connection_, 0);
  }

  void Terminate() {
    {
      base::Lock hold(mutex_);
      uploads_.clear();
    }
    contexts_.Close();
  }

  // Returns the id of the upload's request.
  int32_t CreateUpload() {
    auto upload = std::make_unique<Upload>();
    const int32_t result = upload->exchange.Adopt(
        kroHttpCreateRequestWithURL(connection_, KRO_HTTP_METHOD_POST, url_.c_str(), 0), 0);
    if (result < 0) return result;
    const int32_t id = upload->exchange.id();
    base::Lock hold(mutex_);
    uploads_.emplace(id, std::move(upload));
    return id;
  }

  int32_t DeleteUpload(int32_t request) {
    base::Lock hold(mutex_);
    return uploads_.erase(request) != 0 ? 0 : http::kBadId;
  }

  void ExpectIcon(int32_t request, uint64_t size) {
    base::Lock hold(mutex_);
    if (const auto upload = uploads_.find(request); upload != uploads_.end()) {
      upload->second->icon_left = size;
    }
  }

  // Counts bytes of the icon that have been sent. Returns true if these were the last.
  bool CountIcon(int32_t request, uint32_t size) {
    base::Lock hold(mutex_);
    const auto upload = uploads_.find(request);
    if (upload == uploads_.end() || upload->second->icon_left == 0) return false;
    return (upload->second->icon_left -= size) == 0;
  }

 private:
  struct Upload {
    http::Exchange exchange;
    uint64_t icon_left = 0;
  };

  http::WebContexts contexts_;
  std::string url_;
  int32_t connection_ = 0;  // of all uploads
  base::Mutex mutex_;
  std::map<int32_t, std::unique_ptr<Upload>> uploads_ GUARDED_BY(mutex_);  // by request
};

// The one client. Before the start nobody has a request, so every request id is refused with
// http::kBadId.
using TheClient = frame::Instance<Client, frame::Refusals{http::kBadId, http::kBusy,
                                                          http::kBadArgument, http::kNoMemory}>;

}  // namespace

int32_t kroNetHttpXmlAppInit() {
  return TheClient::Init([](Client& client) { return client.Open(); });
}

int32_t kroNetHttpXmlAppTerm() { return TheClient::Term(); }
int32_t kroNetHttpXmlAppCreateClient() { return 1; }
int32_t kroNetHttpXmlAppDeleteClient() { return 0; }

int32_t kroNetHttpXmlCreateTransaction() {
  return TheClient::With({}, [](Client& client) { return client.CreateUpload(); });
}

int32_t kroNetHttpXmlDeleteTransaction(int32_t request) {
  return TheClient::With({}, [&](Client& client) { return client.DeleteUpload(request); });
}

int32_t kroNetHttpXmlAbortTransaction(int32_t request) { return kroHttpAbortRequest(request); }

int32_t kroNetHttpXmlPyxSetSaveDataBySignedRequest(int32_t request, const char* info,
                                                   const char* signature, uint64_t icon_size,
                                                   uint64_t save_data_size) {
  return TheClient::With({info, signature}, [&](Client& client) {
    const auto set_header = [&](const char* name, const char* value) {
      return kroHttpAddRequestHeader(request, name, value, KRO_HTTP_HEADER_OVERWRITE);
    };
    uint64_t length = strlen(info) + kSeparator.size() + save_data_size;
    if (icon_size != 0) length += icon_size + kSeparator.size();

    int32_t result = set_header("Kro-Yn-Info-Length", std::to_string(strlen(info)).c_str());
    if (result >= 0) result = set_header("Kro-Yn-Server-Signature", signature);
    if (result >= 0) result = kroHttpSetRequestContentLength(request, length);
    if (result >= 0) result = Send(request, info);
    if (result >= 0) result = Send(request, kSeparator);
    if (result >= 0 && icon_size != 0) client.ExpectIcon(request, icon_size);
    return result;
  });
}

int32_t kroNetHttpXmlPyxSendIconData(int32_t request, const void* data, uint32_t size) {
  return TheClient::With({}, [&](Client& client) {
    const int32_t result = Send(request, data, size);
    return result >= 0 && client.CountIcon(request, size) ? Send(request, kSeparator) : result;
  });
}

int32_t kroNetHttpXmlPyxSendSaveData(int32_t request, const void* data, uint32_t size) {
  return Send(request, data, size);
}

int32_t kroNetHttpXmlGetStatusCode(int32_t request, int32_t* status) {
  const int32_t result = kroHttpGetStatusCode(request, status);
  if (result >= 0) kroHttpRateServer(request, *status < 500);
  return result;
}
