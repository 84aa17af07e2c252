// Lets another thread end whatever the storages do on the web for one piece of work.
//
//   StopScope scope(source.get_token());          // then GetItem, Open, Write ...
//   source.request_stop();                        // from any thread
#pragma once

#include <stop_token>
#include <utility>

namespace AbstractStorage {

// While it lives, the requests that storages, folders and contents make on its thread end with
// http::kAborted once the token is stopped: the one that runs, and each that would come later.
class StopScope {
 public:
  explicit StopScope(std::stop_token token) : outer_(std::exchange(current_, std::move(token))) {}
  ~StopScope() { current_ = std::move(outer_); }
  StopScope(const StopScope&) = delete;
  StopScope& operator=(const StopScope&) = delete;

  // Never stopped outside of any scope.
  static const std::stop_token& Current() { return current_; }

 private:
  static inline thread_local std::stop_token current_;

  std::stop_token outer_;
};

}  // namespace AbstractStorage
