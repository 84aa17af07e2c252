// One HTTP request with all that it takes, from the socket layer's pool up. Between checks the
// updater holds nothing of the network.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "http/client/http.h"
#include "http/client/web_contexts.h"

namespace kro::Updater::Checker {

// Above the time-outs for connecting, sending and receiving together.
constexpr std::chrono::minutes kLongestExchange{5};

// The calls come in this order. Results are 0 or those of the libraries below.
class Download {
 public:
  int32_t Initialize(const char* pool_name, const http::WebContexts::Sizes& sizes,
                     const char* user_agent);
  int32_t template_id() const { return template_; }

  int32_t CreateRequest(const std::string& url, KroHttpMethods method, bool keep_alive);
  int32_t request_id() const { return request_; }

  // From any thread, once there is a request: the running call fails, or the next.
  void Abort() const { kroHttpAbortRequest(request_); }

  // The result of `exchange()`, which makes the calls below; or http::kTimedOut if it had to be
  // aborted. The library's time-outs begin anew with every byte, so they don't stop a server that
  // trickles. Like them, the limit is not reached by moved time.
  int32_t Within(std::chrono::microseconds limit, const std::function<int32_t()>& exchange) const;

  int32_t SendRequest(int32_t* status);

  // Gives the body to `take(std::string_view)` piece by piece, until that fails. `too_long` for a
  // body of more than `limit` bytes.
  int32_t ReadBody(std::span<char> buffer, uint64_t limit, int32_t too_long, auto take) {
    // A short read is not the end: it also comes before the failure of a body that was cut.
    for (uint64_t total = 0;;) {
      const int32_t size = kroHttpReadData(request_, buffer.data(), buffer.size());
      if (size <= 0) return size;
      if ((total += size) > limit) return too_long;
      if (const int32_t result = take(std::string_view(buffer.data(), size)); result < 0) {
        return result;
      }
    }
  }

 private:
  http::WebContexts contexts_;  // its end is that of all in it
  int32_t template_ = 0;
  int32_t request_ = 0;
};

}  // namespace kro::Updater::Checker
