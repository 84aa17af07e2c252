// A web server that offers files, for tests of downloads. It answers requests for a part of a file,
// gives each version of a file an "ETag", and remembers the requests. A test can make it misbehave.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "support/scripted_server.h"

class FileServer {
 public:
  struct Answer {
    int status = 200;
    std::string lines = "";  // the lines of the header, each with "\r\n"
    std::string body = "";
    size_t start = 0;       // where in the file the body begins
    int turn = 0;           // how many answers have been given since Misbehave
    size_t cut = SIZE_MAX;  // the connection closes after this many bytes of the body
  };
  using Fault = std::function<void(Answer&)>;

  // Adds a file or replaces it, and returns its URL. If `stall_at` is given, the server sends
  // nothing of the file beyond that position, and waits until the client closes the connection.
  std::string Put(const std::string& name, std::string bytes, size_t stall_at = SIZE_MAX) {
    const std::lock_guard hold(lock_);
    files_[name] = {std::make_shared<std::string>(std::move(bytes)), stall_at};
    return Url(name);
  }
  std::string Url(const std::string& name) const { return server_.Url("/" + name); }

  // Calls `fault` with each answer before it is sent, so that it can change the answer. `fault` may
  // call Put. Null ends this. When the call returns, the previous `fault` is no longer running.
  void Misbehave(Fault fault) {
    const std::lock_guard hold(lock_);
    fault_ = std::move(fault);
    turn_ = 0;
  }

  // Returns the requests that have come since the last call, each as "name@offset", or as
  // "name?@offset" if it had a query.
  std::vector<std::string> TakeRequests() {
    const std::lock_guard hold(lock_);
    return std::exchange(requests_, {});
  }

 private:
  struct File {
    std::shared_ptr<const std::string> bytes;
    size_t stall_at = SIZE_MAX;
  };

  static Answer AnswerTo(const std::string& head, const std::string* bytes) {
    if (bytes == nullptr) return {.status = 404};
    const size_t size = bytes->size(), range = head.find("Range: bytes=");
    const size_t start = range == head.npos ? 0 : std::stoull(head.substr(range + 13));
    const std::string total = "/" + std::to_string(size) + "\r\n";
    if (start > 0 && start >= size)
      return {.status = 416, .lines = "Content-Range: bytes *" + total};
    const std::string tag = '"' + std::to_string(std::hash<std::string>()(*bytes)) + '"';
    const size_t condition = head.find("If-Range: ");
    Answer answer = {.status = 200, .lines = "ETag: " + tag + "\r\n"};
    if (start > 0 &&
        (condition == head.npos || head.compare(condition + 10, tag.size(), tag) == 0)) {
      answer.status = 206;
      answer.start = start;
      answer.lines +=
          "Content-Range: bytes " + std::to_string(start) + "-" + std::to_string(size - 1) + total;
    }
    answer.body = bytes->substr(answer.start);
    return answer;
  }

  void Serve(Peer& peer) {
    const std::string head = peer.ReadHeader();
    if (head.empty()) return;
    const size_t name_end = head.find_first_of("? ", 5);
    const std::string name = head.substr(5, name_end - 5);
    std::unique_lock hold(lock_);
    const auto [bytes, stall_at] = files_[name];
    Answer answer = AnswerTo(head, bytes.get());
    answer.turn = turn_++;
    answer.lines += "Content-Length: " + std::to_string(answer.body.size()) + "\r\n";
    requests_.push_back(name + (head[name_end] == '?' ? "?@" : "@") + std::to_string(answer.start));
    if (fault_) fault_(answer);
    hold.unlock();
    peer.Send("HTTP/1.1 " + std::to_string(answer.status) + " X\r\nConnection: close\r\n" +
              answer.lines + "\r\n");
    const size_t stall = stall_at - std::min(answer.start, stall_at);
    peer.Send(std::string_view(answer.body).substr(0, std::min(answer.cut, stall)));
    if (answer.cut > answer.body.size()) peer.ReadToEnd();
  }

  std::recursive_mutex lock_;
  std::map<std::string, File> files_;
  std::vector<std::string> requests_;
  Fault fault_;
  int turn_ = 0;
  ScriptedServer server_{[this](Peer& peer) { Serve(peer); }};
};
