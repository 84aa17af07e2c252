#include "updater/checker/download.h"

#include <algorithm>

#include "base/scope_exit.h"
#include "net/libnet/library.h"
#include "platform/named_thread.h"
#include "platform/thread.h"
#include "system/kernel/error.h"

namespace kro::Updater::Checker {

int32_t Download::Initialize(const char* pool_name, const http::WebContexts::Sizes& sizes,
                             const char* user_agent) {
  if (const int32_t result = kroNetInit()) return result;
  if (const int32_t result = contexts_.Open(pool_name, sizes)) return result;
  template_ = kroHttpCreateTemplate(contexts_.http(), user_agent, KRO_HTTP_VERSION_1_1,
                                    /*proxy_from_system=*/1);
  return std::min(template_, 0);
}

int32_t Download::CreateRequest(const std::string& url, KroHttpMethods method, bool keep_alive) {
  const int32_t connection = kroHttpCreateConnectionWithURL(template_, url.c_str(), keep_alive);
  if (connection < 0) return connection;
  request_ = kroHttpCreateRequestWithURL(connection, method, url.c_str(), 0);
  return std::min(request_, 0);
}

int32_t Download::Within(std::chrono::microseconds limit,
                         const std::function<int32_t()>& exchange) const {
  pthread_mutex_t running = PTHREAD_MUTEX_INITIALIZER;
  bool late = false;
  platform::Thread watchdog;
  int32_t result;
  {
    pthread_mutex_lock(&running);
    const base::ScopeExit ended([&] { pthread_mutex_unlock(&running); });
    result = kroKernelError(watchdog.Start("Update::Watchdog", [&] {
      late = platform::TimedLock(&running, limit) != 0;
      if (late) return Abort();
      pthread_mutex_unlock(&running);
    }));
    if (result == 0) result = exchange();
  }
  watchdog.Join();
  return late && result < 0 ? http::kTimedOut : result;
}

int32_t Download::SendRequest(int32_t* status) {
  const int32_t result = kroHttpSendRequest(request_, nullptr, 0);
  return result < 0 ? result : kroHttpGetStatusCode(request_, status);
}

}  // namespace kro::Updater::Checker
