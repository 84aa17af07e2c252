// Lets another thread end the web requests that the storages make for a piece of work:
//
//   StopScope scope(source.get_token());          // the working thread; then GetItem, Open, Write
//   source.request_stop();                        // any other thread
#pragma once

#include <stop_token>
#include <utility>

namespace AbstractStorage {

// While the scope exists, it covers all requests that items (item.h) make on its thread. When the
// token is stopped, the request that is under way and all later ones end with http::kAborted.
class StopScope {
 public:
  explicit StopScope(std::stop_token token) : outer_(std::exchange(current_, std::move(token))) {}
  ~StopScope() { current_ = std::move(outer_); }
  StopScope(const StopScope&) = delete;
  StopScope& operator=(const StopScope&) = delete;

  // Returns the token of the innermost scope on this thread. Outside of any scope, returns a token
  // that is never stopped.
  static const std::stop_token& Current() { return current_; }

 private:
  static inline thread_local std::stop_token current_;

  std::stop_token outer_;
};

}  // namespace AbstractStorage
